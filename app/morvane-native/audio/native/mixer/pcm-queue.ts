import type { Range } from '../../../../morvane-core/sound/passes';
import { freeSoonAfterUse, letGo } from '../../../shared-samples';
import type { Sides } from './side';

/** Interleaved samples; `channels` is 1 or 2. */
export interface Pcm {
  samples: Float32Array;
  channels: number;
}

interface Part extends Pcm, Range {}

/** The pieces of a file that a voice holds, by their frames in the file. */
export class PcmQueue {
  #parts: Part[] = [];
  /** Those that are needed no longer, but for what may still fade out. */
  #leaving: readonly Part[] = [];
  /** Behind the last frame of the file, once that is known. */
  fileEnd = Number.POSITIVE_INFINITY;

  get parts(): readonly Range[] {
    return this.#parts;
  }

  append({ samples, channels }: Pcm, from: number, last: boolean): void {
    const to = from + Math.floor(samples.length / channels);
    if (last) this.fileEnd = to;
    if (to === from) return;
    freeSoonAfterUse(samples);
    this.#parts.push({ samples, channels, from, to });
  }

  /** The pieces that begin with these frames are needed no longer. */
  release(froms: readonly number[]): void {
    this.#leaving = [...this.#leaving, ...this.#parts.filter(({ from }) => froms.includes(from))];
  }

  /** Lets go of what is needed no longer: its memory may be filled with other sound at once. */
  letGo(): void {
    if (this.#leaving.length === 0) return;
    this.#parts = this.#parts.filter((part) => !this.#leaving.includes(part));
    for (const { samples } of this.#leaving) letGo(samples);
    this.#leaving = [];
  }

  /** Where so many frames from this one on lie, when they are all there in one piece. */
  find(frame: number, count: number): Sides | null {
    const part = this.#partAt(frame);
    if (!part || frame + count > part.to) return null;
    const { samples, channels: stride, from } = part;
    const first = (frame - from) * stride;
    return [
      { samples, first, stride },
      { samples, first: first + stride - 1, stride },
    ];
  }

  /**
   * Copies what is there from the frame on to `at` in both sides, `count` frames at most, and
   * answers how many there were.
   */
  read(
    frame: number,
    count: number,
    [left, right]: readonly [Float32Array, Float32Array],
    at: number,
  ): number {
    let done = 0;
    while (done < count) {
      const part = this.#partAt(frame + done);
      if (!part) break;
      const { samples, channels, from, to } = part;
      const other = channels - 1;
      const end = Math.min(count, to - frame);
      let sample = (frame + done - from) * channels;
      for (; done < end; done += 1, sample += channels) {
        left[at + done] = samples[sample] as number;
        right[at + done] = samples[sample + other] as number;
      }
    }
    return done;
  }

  /** Where the first piece behind this frame begins. */
  nextPiece(frame: number): number {
    return Math.min(...this.#parts.map(({ from }) => from).filter((from) => from > frame));
  }

  #partAt(frame: number): Part | undefined {
    return this.#parts.find(({ from, to }) => from <= frame && frame < to);
  }
}
