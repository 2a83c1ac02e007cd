import { Decoder, DecoderDied } from '../ffmpeg/decoder';
import { PeakBlocks, type Peaks } from './peak-blocks';

export interface Waveform extends Peaks {
  sampleRate: number;
  channels: number;
}

/** 16 bits are enough for a picture, and half the work of passing them on. */
const FULL_LEVEL = 32_768;

export interface Analysis {
  readonly done: Promise<Waveform>;
  stop(): void;
}

/**
 * Goes once through the sound of a file, at its own rate and with all its channels. The progress
 * runs from 0 to 1, as far as the file tells its length. Sound that can't be decoded, such as a
 * protected song's, has no frames.
 */
export function analyse(
  ffmpeg: string,
  file: string,
  onProgress: (progress: number) => void,
): Analysis {
  const decoder = new Decoder({ ffmpeg, file, samples: '16-bit', isForLater: true });

  async function run(): Promise<Waveform> {
    const { channels, sampleRate } = await decoder.format();
    const blocks = new PeakBlocks(channels);
    const wholeFrames = cutIntoFrames(channels);
    let told = 0;
    for (;;) {
      const piece = await decoder.read(Number.POSITIVE_INFINITY);
      if (!piece) break;
      blocks.add(wholeFrames(piece));
      const progress = Math.min(1, blocks.frames / sampleRate / decoder.seconds);
      if (progress - told < 0.01 || decoder.seconds === 0) continue;
      told = progress;
      onProgress(progress);
    }
    const failure = await decoder.failure();
    if (failure instanceof DecoderDied) throw failure;
    const { pairs, ...peaks } = blocks.result();
    const levels = pairs.map((sample) => sample / FULL_LEVEL);
    return { ...peaks, pairs: levels, channels, sampleRate };
  }

  return { done: run().finally(() => decoder.close()), stop: () => decoder.close() };
}

/** Pieces end anywhere, also in the middle of a sample. What is left over comes with the next one. */
function cutIntoFrames(channels: number): (piece: Buffer) => Int16Array {
  const frameBytes = channels * Int16Array.BYTES_PER_ELEMENT;
  let rest: Buffer = Buffer.alloc(0);
  return (piece) => {
    // Samples can be read only where they are aligned, which a new buffer is.
    const fits = rest.length === 0 && piece.byteOffset % Int16Array.BYTES_PER_ELEMENT === 0;
    const bytes = fits ? piece : Buffer.concat([rest, piece]);
    const whole = bytes.length - (bytes.length % frameBytes);
    rest = bytes.subarray(whole);
    return new Int16Array(bytes.buffer, bytes.byteOffset, whole / Int16Array.BYTES_PER_ELEMENT);
  };
}
