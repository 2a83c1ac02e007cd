import { MOST_OUTPUTS } from './rate';
import { addSide, type Sides } from './side';

/** A path leads one side to one output: first those of the left side, then those of the right. */
const PATHS = 2 * MOST_OUTPUTS;

/** How loud each side of a voice is on each output. Gains go to their targets on straight lines. */
export class GainMatrix {
  #gains = new Float64Array(PATHS);
  #targets = new Float64Array(PATHS);
  /** Frames until the targets are reached. */
  #rampLeft = 0;
  /** The paths on which the voice is heard. */
  #heard: number[] = [];

  copy(): GainMatrix {
    const copy = new GainMatrix();
    copy.#gains = this.#gains.slice();
    copy.#targets = this.#targets.slice();
    copy.#rampLeft = this.#rampLeft;
    copy.#heard = [...this.#heard];
    return copy;
  }

  /** Missing gains are silence. */
  set(left: ArrayLike<number>, right: ArrayLike<number>, rampFrames: number): void {
    const targets = this.#targets.fill(0);
    targets.set(left);
    targets.set(right, MOST_OUTPUTS);
    this.#rampLeft = rampFrames;
    if (rampFrames === 0) this.#gains.set(targets);
    this.#heard = [];
    for (let path = 0; path < PATHS; path += 1) {
      if (this.#gains[path] !== 0 || targets[path] !== 0) this.#heard.push(path);
    }
  }

  /** Adds both sides to the outputs. */
  mix([left, right]: Sides, count: number, outputs: Float64Array[]): void {
    const ramp = Math.min(count, this.#rampLeft);
    for (const path of this.#heard) {
      const gain = this.#gains[path] as number;
      const target = this.#targets[path] as number;
      const step = ramp > 0 ? (target - gain) / this.#rampLeft : 0;
      this.#gains[path] = ramp === this.#rampLeft ? target : gain + ramp * step;

      const side = path < MOST_OUTPUTS ? left : right;
      const output = outputs[path % MOST_OUTPUTS];
      if (!output) continue;
      addSide(side, output, 0, ramp, gain, step);
      addSide(side, output, ramp, count, target, 0);
    }
    this.#rampLeft -= ramp;
  }
}
