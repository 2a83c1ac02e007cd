/**
 * Memory for samples that threads share. Only when it is of the kind that can grow does Node keep it
 * from the programs that it starts. Else each start on Linux first copies the map of all sound that
 * is held, 50 ms for a gigabyte, and the mixer stands still meanwhile.
 */
export function newSharedMemory(bytes: number, most = bytes): SharedArrayBuffer {
  return new SharedArrayBuffer(bytes, { maxByteLength: most });
}

export function newSharedSamples(count: number): Float32Array {
  return new Float32Array(newSharedMemory(count * Float32Array.BYTES_PER_ELEMENT), 0, count);
}

const ballast = new WeakMap<Float32Array, Buffer>();
/** Each collection holds the thread up, and one for each voice of a big group would be heard. */
const LEAST_PAUSE_MS = 1000;
/** Enough to bring about a collection. */
const HEAVIEST_BALLAST = 128 * 1024 * 1024;
let unweighedBytes = 0;
let weighedAt = Number.NEGATIVE_INFINITY;

/**
 * Lets the memory of these samples be freed soon after their last use in this thread. Memory that
 * threads share counts for nothing with the garbage collector, so a long file would pile up by the
 * gigabyte. A plain buffer of the same size does count, and takes no memory as long as nobody
 * writes into it, not even zeros. Every thread that is handed shared samples calls this.
 */
export function freeSoonAfterUse(samples: Float32Array): Float32Array {
  if (!(samples.buffer instanceof SharedArrayBuffer)) return samples;
  unweighedBytes += samples.byteLength;
  if (performance.now() - weighedAt >= LEAST_PAUSE_MS) {
    ballast.set(samples, Buffer.allocUnsafeSlow(Math.min(unweighedBytes, HEAVIEST_BALLAST)));
    unweighedBytes = 0;
    weighedAt = performance.now();
  }
  return samples;
}
