import type { Holdings } from '../holdings';

interface Holder {
  output: string;
  /**
   * The holder's sound is in the stream. Until then the stream may still be opened for another
   * output.
   */
  isOn: boolean;
  isFadingOut(): boolean;
}

/** Whose sound needs the stream, and for which output. */
export class StreamHolders {
  readonly #holders = new Map<Holdings, Holder>();

  get size(): number {
    return this.#holders.size;
  }

  /** Counts this sound as a holder until `holdings` end. */
  add(output: string, holdings: Holdings, isFadingOut: () => boolean, ended: () => void): void {
    this.#holders.set(holdings, { output, isOn: false, isFadingOut });
    holdings.own(() => {
      this.#holders.delete(holdings);
      ended();
    });
  }

  /** Whether somebody needs the stream for more than to fade out. */
  doStay(): boolean {
    return [...this.#holders.values()].some(({ isFadingOut }) => !isFadingOut());
  }

  /** As `doStay`, of those alone whose sound is in the stream already. */
  doPlay(): boolean {
    return [...this.#holders.values()].some(({ isOn, isFadingOut }) => isOn && !isFadingOut());
  }

  /** The stream was opened for this output. */
  take(output: string): void {
    for (const holder of this.#holders.values()) holder.isOn ||= holder.output === output;
  }

  /** Ends all whose sound is in the stream. */
  endSound(): void {
    for (const [holdings, { isOn }] of [...this.#holders]) if (isOn) holdings.end();
  }
}
