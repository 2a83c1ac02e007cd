import { newSharedSamples } from '../../../shared-samples';
import { Decoder } from '../ffmpeg/decoder';
import { MEMORY_LIMIT } from './memory';
import { SampleBuffer } from './sample-buffer';

export interface SoundFormat {
  file: string;
  /** Another one when the file was written again. */
  identity: string;
  sampleRate: number;
  channels: number;
}

/** Long enough for every decoder to forget where it began. */
const LEAD_SECONDS = 2;

/**
 * Reads a file's sound from a frame on: the very samples that stand there when it is read from its
 * beginning. A decoder sent right to that place gives others at first, and the resampler is in step
 * only at whole seconds.
 */
export class SoundReader {
  readonly #decoder: Decoder;
  #surplus: number;
  #hasRested = false;

  constructor(
    ffmpeg: string,
    readonly format: SoundFormat,
    /** The next frame. */
    public position: number,
  ) {
    const { file, sampleRate } = format;
    const startSeconds = Math.max(0, Math.floor(position / sampleRate) - LEAD_SECONDS);
    this.#surplus = position - startSeconds * sampleRate;
    this.#decoder = new Decoder({
      ffmpeg,
      file,
      startSeconds,
      samples: '32-bit float',
      format,
    });
  }

  /**
   * Up to so many frames, fewer at the file's end. `hold` is told of their bytes as they come. Fails
   * when the decoder has died since the last reading: another one may well get further.
   */
  async read(frames: number, hold: (bytes: number) => void): Promise<Float32Array> {
    const { channels } = await this.#decoder.format();
    const each = channels * Float32Array.BYTES_PER_ELEMENT;
    for await (const piece of this.#pieces(this.#surplus * each)) {
      this.#surplus -= piece.length / each;
    }

    const buffer = new SampleBuffer(Math.min(frames * each, MEMORY_LIMIT));
    for await (const piece of this.#pieces(frames * each)) {
      hold((piece.length / channels) * this.format.channels);
      buffer.add(piece);
    }
    const samples = buffer.samples();
    if (this.#hasRested && samples.length < frames * channels) await this.#decoder.endedWell();
    this.#hasRested = true;
    this.position += samples.length / channels;
    return channels < this.format.channels ? onBothSides(samples) : samples;
  }

  close(): void {
    this.#decoder.close();
  }

  async *#pieces(bytes: number): AsyncGenerator<Buffer> {
    for (let missing = bytes; missing > 0; ) {
      const piece = await this.#decoder.read(missing);
      if (!piece) return;
      missing -= piece.length;
      yield piece;
    }
  }
}

function onBothSides(mono: Float32Array): Float32Array {
  const stereo = newSharedSamples(2 * mono.length);
  for (let frame = 0; frame < mono.length; frame++) {
    stereo[2 * frame] = stereo[2 * frame + 1] = mono[frame] as number;
  }
  return stereo;
}
