/** Enough for two blocks a peak in the finest picture of a waveform. */
const MOST_BLOCKS = 65_536;

export interface Peaks {
  /** The lowest and the highest sample of each block, in pairs. */
  pairs: Float32Array;
  framesPerBlock: number;
  frames: number;
}

/**
 * Keeps the lowest and highest samples of a sound in blocks of equal length. Blocks are one frame
 * long at first, and double whenever there are too many: so a short sound keeps its details, and a
 * long one takes no more memory.
 */
export class PeakBlocks {
  readonly #pairs = new Float32Array(2 * MOST_BLOCKS);
  #framesPerBlock = 1;
  #frames = 0;

  constructor(private readonly channels: number) {}

  get frames(): number {
    return this.#frames;
  }

  /** Whole frames, interleaved. */
  add(samples: Int16Array): void {
    for (let at = 0; at < samples.length; ) {
      if (this.#frames === MOST_BLOCKS * this.#framesPerBlock) this.#halve();
      const block = Math.floor(this.#frames / this.#framesPerBlock);
      const inBlock = this.#frames % this.#framesPerBlock;
      const end = Math.min(samples.length, at + (this.#framesPerBlock - inBlock) * this.channels);
      let lowest = inBlock === 0 ? Number.POSITIVE_INFINITY : (this.#pairs[2 * block] as number);
      let highest =
        inBlock === 0 ? Number.NEGATIVE_INFINITY : (this.#pairs[2 * block + 1] as number);
      this.#frames += (end - at) / this.channels;
      for (; at < end; at++) {
        const sample = samples[at] as number;
        if (sample < lowest) lowest = sample;
        if (sample > highest) highest = sample;
      }
      this.#pairs[2 * block] = lowest;
      this.#pairs[2 * block + 1] = highest;
    }
  }

  result(): Peaks {
    const blocks = Math.ceil(this.#frames / this.#framesPerBlock);
    return {
      pairs: this.#pairs.slice(0, 2 * blocks),
      framesPerBlock: this.#framesPerBlock,
      frames: this.#frames,
    };
  }

  #halve(): void {
    const pairs = this.#pairs;
    for (let block = 0; block < MOST_BLOCKS / 2; block++) {
      pairs[2 * block] = Math.min(pairs[4 * block] as number, pairs[4 * block + 2] as number);
      pairs[2 * block + 1] = Math.max(
        pairs[4 * block + 1] as number,
        pairs[4 * block + 3] as number,
      );
    }
    this.#framesPerBlock *= 2;
  }
}

/** The lowest and the highest sample of each of `count` equal parts, in pairs. */
export function peaksOfParts(
  { pairs, framesPerBlock, frames }: Peaks,
  count: number,
): Float32Array {
  const blocks = frames / framesPerBlock;
  const peaks = new Float32Array(2 * count);
  for (let part = 0; 2 * part < peaks.length; part++) {
    const begin = Math.floor((part * blocks) / count);
    // Shorter than a block, a part shows the block that it lies in.
    const end = Math.max(begin + 1, Math.floor(((part + 1) * blocks) / count));
    let lowest = Number.POSITIVE_INFINITY;
    let highest = Number.NEGATIVE_INFINITY;
    for (let block = begin; block < end; block++) {
      lowest = Math.min(lowest, pairs[2 * block] as number);
      highest = Math.max(highest, pairs[2 * block + 1] as number);
    }
    peaks[2 * part] = lowest;
    peaks[2 * part + 1] = highest;
  }
  return peaks;
}
