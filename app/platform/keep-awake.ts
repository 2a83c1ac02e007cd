/** Something that keeps the display, and with it the machine, awake. */
export interface Wakefulness {
  /** The process that does it. */
  readonly id: number;
  readonly active: boolean;
  end(): void;
}

/** Null when the machine has no program for it. */
export function keepDisplayAwake(): Wakefulness | null {
  return null;
}
