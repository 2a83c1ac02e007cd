import { newSharedMemory } from '../../../shared-samples';

/** Gathers samples, as they come from a decoder, in memory that threads can share. */
export class SampleBuffer {
  readonly #memory: SharedArrayBuffer;
  #end = 0;

  /** It grows where it lies, up to so many bytes. */
  constructor(most: number) {
    this.#memory = newSharedMemory(0, most);
  }

  add(piece: Uint8Array): void {
    const memory = this.#memory;
    const end = this.#end + piece.length;
    if (end > memory.byteLength) memory.grow(Math.min(2 * end, memory.maxByteLength));
    // `set` would copy into shared memory word by word.
    Buffer.from(memory, this.#end, piece.length).fill(piece);
    this.#end = end;
  }

  samples(): Float32Array {
    const count = Math.floor(this.#end / Float32Array.BYTES_PER_ELEMENT);
    return new Float32Array(this.#memory, 0, count);
  }
}
