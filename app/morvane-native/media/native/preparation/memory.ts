/** How much decoded sound may be held, whoever wants it. */
export const MEMORY_LIMIT = 512 * 1024 * 1024;

/** Counts the bytes of decoded sound, for all threads together. */
export class PcmMemory {
  readonly #bytes: Int32Array;

  constructor(readonly shared = new SharedArrayBuffer(4)) {
    this.#bytes = new Int32Array(shared);
  }

  get held(): number {
    return Atomics.load(this.#bytes, 0);
  }

  set held(bytes: number) {
    Atomics.store(this.#bytes, 0, bytes);
  }

  /** Throws when there is no room for so many more. */
  take(bytes: number): void {
    if (Atomics.add(this.#bytes, 0, bytes) + bytes <= MEMORY_LIMIT) return;
    this.giveBack(bytes);
    throw new Error(
      'PREPARATION_MEMORY_LIMIT: there is no room for more prepared sound until some is released.',
    );
  }

  giveBack(bytes: number): void {
    Atomics.sub(this.#bytes, 0, bytes);
  }
}
