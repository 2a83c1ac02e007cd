import type { NamedDisplay } from '../../bridge/requests/video';

/**
 * The connected display that an output is meant for; never another instead. A show from another
 * machine may hold an id that no display has here; then its text counts, such as "Display 2" or
 * "Display 2 — 1280 × 720 @ 60 Hz".
 */
export function findNamedDisplay<Display extends { id: string; index: number }>(
  { display, displayId }: NamedDisplay,
  connected: readonly Display[],
): Display | undefined {
  const withId = (id = '') => connected.find((one) => one.id === id.trim());
  return (
    withId(displayId) ??
    withId(display) ??
    connected.find(({ index }) => index === numberOf(display))
  );
}

/** Whether a display can come that has this name: a number, or the id that a system gives. */
export function namesDisplay({ display, displayId }: NamedDisplay): boolean {
  return numberOf(display) !== null || /^\d+$/.test((displayId || display).trim());
}

/** Whether two names mean the same display although it isn't connected. */
export function isNamedAlike(one: NamedDisplay, other: NamedDisplay): boolean {
  const number = numberOf(one.display);
  if (number !== null) return number === numberOf(other.display);
  return one.display.trim() === other.display.trim() && one.displayId === other.displayId;
}

function numberOf(display: string): number | null {
  const [, number] = display.trim().match(/^display[-\s]*(\d+)\b/i) ?? [];
  return number === undefined ? null : Number(number);
}
