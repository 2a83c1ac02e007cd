/**
 * What a running cue has taken of the main process: preparations, leases, its voice, timers. Each
 * is given back once, by whoever is done with it or, whatever is left, when the cue ends.
 */
export class Holdings {
  readonly #ends = new Set<() => void>();
  #ended = false;

  get ended(): boolean {
    return this.#ended;
  }

  /**
   * `end` gives one thing back. Returns how to do that earlier. What arrives after the cue's end is
   * given back at once.
   */
  own(end: () => void): () => void {
    const giveBack = () => {
      if (this.#ends.delete(giveBack)) end();
    };
    this.#ends.add(giveBack);
    if (this.#ended) giveBack();
    return giveBack;
  }

  /** Throws when the cue has ended. To be called after every wait. */
  check(): void {
    if (this.#ended) throw new Error('The cue was stopped before it was ready.');
  }

  /** Gives back what is left, the newest first. */
  end(): void {
    this.#ended = true;
    for (const giveBack of [...this.#ends].reverse()) giveBack();
  }
}
