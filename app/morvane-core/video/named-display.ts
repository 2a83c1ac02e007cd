import type { NamedDisplay } from '../../bridge/requests/video';

/**
 * The connected display that an output is meant for; never another instead. `connected` is in the
 * order in which the system counts. A show from another machine may hold an id that no display has
 * here; then its text counts, such as "Display 2" or "Display 2 — 1280 × 720 @ 60 Hz".
 */
export function findNamedDisplay<Display extends { id: string }>(
  { display, displayId }: NamedDisplay,
  connected: readonly Display[],
): Display | undefined {
  const text = display.trim();
  const [, number] = text.match(/^display[-\s]*(\d+)\b/i) ?? [];
  const withId = (id = '') => connected.find((one) => one.id === id.trim());
  return withId(displayId) ?? withId(text) ?? connected[Number(number) - 1];
}
