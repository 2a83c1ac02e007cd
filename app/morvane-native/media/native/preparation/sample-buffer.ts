/** Gathers samples, as they come from a decoder, in memory that threads can share. */
export class SampleBuffer {
  #bytes: Uint8Array<SharedArrayBuffer>;
  #end = 0;

  /** `expected` bytes find room without being moved; more are welcome. */
  constructor(expected: number) {
    this.#bytes = new Uint8Array(new SharedArrayBuffer(expected));
  }

  add(piece: Uint8Array): void {
    const end = this.#end + piece.length;
    if (end > this.#bytes.length) {
      const larger = new Uint8Array(new SharedArrayBuffer(2 * end));
      larger.set(this.#bytes.subarray(0, this.#end));
      this.#bytes = larger;
    }
    this.#bytes.set(piece, this.#end);
    this.#end = end;
  }

  samples(): Float32Array {
    const count = Math.floor(this.#end / Float32Array.BYTES_PER_ELEMENT);
    return new Float32Array(this.#bytes.buffer, 0, count);
  }
}
