const ballast = new WeakMap<Float32Array, ArrayBuffer>();

/**
 * Lets the memory of these samples be freed soon after their last use in this thread. Memory that
 * threads share counts for nothing with the garbage collector, so a long file would pile up by the
 * gigabyte. A plain buffer of the same size does count, and takes no memory as long as nobody
 * writes into it. Every thread that is handed shared samples calls this.
 */
export function freeSoonAfterUse(samples: Float32Array): Float32Array {
  if (samples.buffer instanceof SharedArrayBuffer) {
    ballast.set(samples, new ArrayBuffer(samples.byteLength));
  }
  return samples;
}
