import { MOST_OUTPUTS } from './rate';
import { addSide, type Sides } from './side';

/** A path leads one side to one output: first those of the left side, then those of the right. */
const PATHS = 2 * MOST_OUTPUTS;

/**
 * How loud each side of a voice is on each output. Gains go to their targets on straight lines. The
 * lines never change: whoever plays along them knows how many frames are left until the targets.
 */
export class GainMatrix {
  static readonly silent = new GainMatrix(new Float64Array(PATHS), new Float64Array(PATHS), 0);
  /** The paths on which the voice is heard. */
  readonly #heard: readonly number[];

  private constructor(
    readonly first: Float64Array,
    readonly targets: Float64Array,
    /** How long the way from the first gains to the targets is. */
    readonly frames: number,
  ) {
    this.#heard = Array.from(targets.keys()).filter(
      (path) => targets[path] !== 0 || (frames > 0 && first[path] !== 0),
    );
  }

  /** Other lines, which begin where these are `left` frames before their end. Missing gains are silence. */
  to(left: number, sides: readonly ArrayLike<number>[], frames: number): GainMatrix {
    const targets = new Float64Array(PATHS);
    for (const [side, gains] of sides.entries()) targets.set(gains, side * MOST_OUTPUTS);
    return new GainMatrix(
      this.targets.map((_, path) => this.#gain(path, left)),
      targets,
      frames,
    );
  }

  /** Adds both sides to the outputs. */
  mix([left, right]: Sides, count: number, outputs: Float64Array[], framesLeft: number): void {
    const ramp = Math.min(count, framesLeft);
    for (const path of this.#heard) {
      const output = outputs[path % MOST_OUTPUTS];
      if (!output) continue;
      const side = path < MOST_OUTPUTS ? left : right;
      const target = this.targets[path] as number;
      const gain = this.#gain(path, framesLeft);
      const step = ramp > 0 ? (target - gain) / framesLeft : 0;
      addSide(side, output, 0, ramp, gain, step);
      if (target !== 0) addSide(side, output, ramp, count, target, 0);
    }
  }

  #gain(path: number, left: number): number {
    const target = this.targets[path] as number;
    return left === 0
      ? target
      : target + ((this.first[path] as number) - target) * (left / this.frames);
  }
}
