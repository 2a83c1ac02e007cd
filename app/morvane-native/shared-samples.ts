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

/**
 * Lets the memory of these samples be freed soon after their last use in this thread. Memory that
 * threads share counts for nothing with the garbage collector, so a long file would pile up by the
 * gigabyte. A plain buffer of the same size does count, and takes no memory as long as nobody
 * writes into it, not even zeros. Every thread that is handed shared samples calls this.
 */
export function freeSoonAfterUse(samples: Float32Array): Float32Array {
  if (samples.buffer instanceof SharedArrayBuffer) {
    ballast.set(samples, Buffer.allocUnsafeSlow(samples.byteLength));
  }
  return samples;
}
