import type { GainMatrix } from './gain-matrix';
import type { PcmQueue } from './pcm-queue';
import { type Coefficients, PeakingFilter } from './peaking-filter';
import { framesOf, LARGEST_BLOCK } from './rate';
import type { ScopeWriter } from './scope';
import type { Sides } from './side';

/** Pause, resume, seek and removal go over this time, so that none of them clicks. */
const FADE_FRAMES = framesOf(5);

/** Where sound is changed on its way, by one strand after the other. */
const left = new Float32Array(LARGEST_BLOCK);
const right = new Float32Array(LARGEST_BLOCK);
const COPY: Sides = [
  { samples: left, first: 0, stride: 1 },
  { samples: right, first: 0, stride: 1 },
];

/**
 * Sound on its way from a place of a queue to the outputs. A voice plays one. Where it breaks off
 * or jumps, a copy of it fades out while the voice is already at its new place.
 */
export class Strand {
  eq: Coefficients | null = null;
  scope: ScopeWriter | null = null;
  /** The next frame to be heard. */
  position = 0;
  #filter = new PeakingFilter();
  #volume = 1;
  #volumeStep = 0;

  constructor(
    readonly pcm: PcmQueue,
    readonly gains: GainMatrix,
  ) {}

  /** Goes on like this strand, but into silence. */
  fadingCopy(): Strand {
    const copy = new Strand(this.pcm, this.gains.copy());
    copy.eq = this.eq;
    copy.position = this.position;
    copy.#filter = this.#filter.copy();
    copy.#volume = this.#volume;
    copy.#volumeStep = -this.#volume / FADE_FRAMES;
    return copy;
  }

  fadeIn(): void {
    this.#volume = 0;
    this.#volumeStep = 1 / FADE_FRAMES;
  }

  /** The next frame sounds at full level, and nothing of what was heard before rings on. */
  startAfresh(): void {
    this.#volume = 1;
    this.#volumeStep = 0;
    this.#filter = new PeakingFilter();
  }

  get silent(): boolean {
    return this.#volume === 0 && this.#volumeStep <= 0;
  }

  /** Adds the next frames to the outputs; answers how many there were. */
  play(count: number, outputs: Float64Array[]): number {
    const isPlain = !this.eq && !this.scope && this.#volumeStep === 0;
    const inPlace = isPlain ? this.pcm.find(this.position, count) : null;
    const frames = inPlace ? count : this.#copy(count);
    if (frames > 0) this.gains.mix(inPlace ?? COPY, frames, outputs);
    this.position += frames;
    return frames;
  }

  /** Brings the next frames into `COPY` as they are to be heard; answers how many there were. */
  #copy(count: number): number {
    const frames = this.pcm.read(this.position, count, left, right);
    if (frames === 0) return 0;
    this.scope?.hearBefore(frames, left, right);
    if (this.eq) this.#filter.run(left, right, frames, this.eq);
    if (this.#volumeStep !== 0) this.#fade(frames);
    this.scope?.hearBehind(frames, left, right);
    return frames;
  }

  #fade(frames: number): void {
    for (let i = 0; i < frames; i += 1) {
      left[i] = (left[i] as number) * this.#volume;
      right[i] = (right[i] as number) * this.#volume;
      const next = this.#volume + this.#volumeStep;
      if (next > 1e-9 && next < 1 - 1e-9) {
        this.#volume = next;
      } else {
        this.#volume = Math.round(next);
        this.#volumeStep = 0;
      }
    }
  }
}
