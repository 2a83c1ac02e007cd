/** Holds the ends of all that was started together, and calls them, newest first. */
export class Scope {
  #ends: (() => void)[] = [];

  own(end: () => void): void {
    this.#ends.push(end);
  }

  end(): void {
    for (const end of this.#ends.splice(0).reverse()) end();
  }
}
