/**
 * Samples that threads share. Whoever reads them holds them meanwhile: memory that nobody holds may
 * be filled with other sound. Not letting go is harmless, it is then freed like any other.
 */

/** Before the samples stand two numbers: how many hold them, and how often the memory was filled. */
const HEAD_BYTES = 16;
const HOLDERS = 0;
const FILLINGS = 1;
const headOf = (memory: ArrayBufferLike) => new Int32Array(memory, 0, 2);

/** Memory for samples, which grows where it lies up to so many bytes. */
export class SampleMemory {
  readonly #memory: SharedArrayBuffer;

  /**
   * The memory is of the kind that can grow, since Node keeps only such memory from the programs
   * that it starts. Otherwise each start of `ffmpeg` on Linux would first copy the map of all sound
   * that is held: 50 ms for a gigabyte, in which the mixer stands still.
   */
  constructor(readonly most: number) {
    this.#memory = new SharedArrayBuffer(HEAD_BYTES, { maxByteLength: HEAD_BYTES + most });
  }

  get isHeld(): boolean {
    return Atomics.load(headOf(this.#memory), HOLDERS) > 0;
  }

  write(at: number, piece: Uint8Array): void {
    this.#growTo(at + piece.length);
    // `set` would copy into shared memory word by word.
    Buffer.from(this.#memory, HEAD_BYTES + at, piece.length).fill(piece);
  }

  /** Its first so many samples, held for the caller. */
  take(count: number): Float32Array {
    this.#growTo(count * Float32Array.BYTES_PER_ELEMENT);
    Atomics.add(headOf(this.#memory), FILLINGS, 1);
    return hold(new Float32Array(this.#memory, HEAD_BYTES, count));
  }

  #growTo(bytes: number): void {
    const before = this.#memory.byteLength;
    if (HEAD_BYTES + bytes <= before) return;
    this.#memory.grow(HEAD_BYTES + Math.min(2 * bytes, this.most));
    weigh(this.#memory, this.#memory.byteLength - before);
  }
}

/** New memory for so many samples, held for the caller. */
export function newSharedSamples(count: number): Float32Array {
  return new SampleMemory(count * Float32Array.BYTES_PER_ELEMENT).take(count);
}

export function isShared({ buffer }: Float32Array): boolean {
  return buffer instanceof SharedArrayBuffer && buffer.growable;
}

export function hold(samples: Float32Array): Float32Array {
  Atomics.add(headOf(samples.buffer), HOLDERS, 1);
  return samples;
}

export function letGo(samples: Float32Array): void {
  if (isShared(samples)) Atomics.sub(headOf(samples.buffer), HOLDERS, 1);
}

/** A GO hands its sound over and starts it at once, and no garbage collection may come between. */
const AFTER_A_START_MS = 100;

/**
 * Lets the memory of samples that another thread has made be freed soon after their last use in this
 * one. Every thread that is handed shared samples calls this.
 */
export function freeSoonAfterUse(samples: Float32Array): Float32Array {
  const isNew = isShared(samples) && Atomics.load(headOf(samples.buffer), FILLINGS) === 1;
  if (isNew) setTimeout(weigh, AFTER_A_START_MS, samples, samples.byteLength).unref();
  return samples;
}

const ballast = new WeakMap<object, Buffer>();
/**
 * Each garbage collection holds the thread up; one for each voice of a big group would be heard.
 */
const LEAST_PAUSE_MS = 1000;
/** Enough to bring about a collection. */
const HEAVIEST_BALLAST = 128 * 1024 * 1024;
let unweighedBytes = 0;
let weighedAt = Number.NEGATIVE_INFINITY;

/**
 * Memory that threads share counts for nothing with the garbage collector, so a long show would pile
 * up by the gigabyte. A plain buffer of the same size does count, and takes no memory as long as
 * nobody writes into it, not even zeros. It goes when `holder` does.
 */
function weigh(holder: object, bytes: number): void {
  unweighedBytes += bytes;
  if (performance.now() - weighedAt < LEAST_PAUSE_MS) return;
  try {
    ballast.set(holder, Buffer.allocUnsafeSlow(Math.min(unweighedBytes, HEAVIEST_BALLAST)));
  } catch {
    // So little memory is left that the attempt itself has brought about a collection.
  }
  unweighedBytes = 0;
  weighedAt = performance.now();
}
