import type { Display } from '../platform';

/** Where an output stands. Nothing else keeps that, since displays move, change their size and go. */
export interface OutputPlace {
  /** The display that it fills or, while that is unplugged, waits for. */
  readonly display: Display;
  readonly isThere: boolean;
  /** The displays that were connected when its own was last among them. */
  readonly beside: readonly Display[];
}

/**
 * Where an output goes when the displays have changed. `named` is the display that it is meant for
 * now. Some systems know a display that comes back by another id, so the output goes there if that
 * one is new, but never to one that has been there all the time.
 */
export function followDisplay(
  before: OutputPlace,
  connected: readonly Display[],
  named: Display | undefined,
): OutputPlace {
  const isNew = !before.beside.some(({ id }) => id === named?.id);
  const display =
    connected.find(({ id }) => id === before.display.id) ?? (isNew ? named : undefined);
  return display ? { display, isThere: true, beside: connected } : { ...before, isThere: false };
}
