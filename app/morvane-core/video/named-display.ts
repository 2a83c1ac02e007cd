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
  const text = display.trim();
  const [, number] = text.match(/^display[-\s]*(\d+)\b/i) ?? [];
  const withId = (id = '') => connected.find((one) => one.id === id.trim());
  return (
    withId(displayId) ?? withId(text) ?? connected.find(({ index }) => index === Number(number))
  );
}
