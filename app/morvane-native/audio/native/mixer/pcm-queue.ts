import { freeSoonAfterUse, letGo } from '../../../shared-samples';
import type { Sides } from './side';

/** Interleaved samples; `channels` is 1 or 2. */
export interface Pcm {
  samples: Float32Array;
  channels: number;
}

interface Part extends Pcm {
  from: number;
  to: number;
}

/** The sound that a voice holds, counted in frames from its first load on. */
export class PcmQueue {
  #parts: Part[] = [];
  #end = 0;

  /** The first frame that is still there. */
  get start(): number {
    return this.#parts[0]?.from ?? this.#end;
  }

  get end(): number {
    return this.#end;
  }

  append({ samples, channels }: Pcm): void {
    const frames = Math.floor(samples.length / channels);
    if (frames === 0) return;
    freeSoonAfterUse(samples);
    this.#parts.push({ samples, channels, from: this.#end, to: this.#end + frames });
    this.#end += frames;
  }

  /** Frees the parts that end before the frame. */
  dropBefore(frame: number): void {
    for (let part = this.#parts[0]; part && part.to <= frame; part = this.#parts[0]) {
      this.#parts.shift();
      letGo(part.samples);
    }
  }

  /** Where so many frames from this one on lie, when they are all there in one piece. */
  find(frame: number, count: number): Sides | null {
    const part = this.#parts.find(({ from, to }) => from <= frame && frame + count <= to);
    if (!part) return null;
    const { samples, channels: stride, from } = part;
    const first = (frame - from) * stride;
    return [
      { samples, first, stride },
      { samples, first: first + stride - 1, stride },
    ];
  }

  /** Copies what is there from the frame on, at most `count` frames, and answers how many. */
  read(frame: number, count: number, left: Float32Array, right: Float32Array): number {
    let done = 0;
    for (const { samples, channels, from, to } of this.#parts) {
      const at = frame + done;
      if (at >= to) continue;
      if (at < from || done === count) break;
      const end = Math.min(count, done + to - at);
      let sample = (at - from) * channels;
      const other = channels - 1;
      for (; done < end; done += 1) {
        left[done] = samples[sample] as number;
        right[done] = samples[sample + other] as number;
        sample += channels;
      }
    }
    return done;
  }
}
