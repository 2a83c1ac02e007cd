import type { Holdings } from '../holdings';

interface Holder {
  output: string;
  /** Its sound has the stream. Until then it may still be opened for another one. */
  isOn: boolean;
  isFadingOut(): boolean;
}

/** Whose sound needs the stream, and for which output. */
export class StreamHolders {
  readonly #holders = new Map<Holdings, Holder>();

  get size(): number {
    return this.#holders.size;
  }

  /** Until `holdings` end. */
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

  /** The same of those whose sound has it already. */
  doPlay(): boolean {
    return [...this.#holders.values()].some(({ isOn, isFadingOut }) => isOn && !isFadingOut());
  }

  /** The stream was opened for this output. */
  take(output: string): void {
    for (const holder of this.#holders.values()) holder.isOn ||= holder.output === output;
  }

  /** Ends all whose sound has the stream. */
  endSound(): void {
    for (const [holdings, { isOn }] of [...this.#holders]) if (isOn) holdings.end();
  }
}
