import type { Display, Rect } from '../../platform';
import { overlap } from '../../rect';

/** Where an output stands. Nothing else keeps that, since displays move, change their size and go. */
export interface OutputPlace {
  /** The display that it fills or, while that is unplugged, waits for. */
  readonly display: Display;
  readonly isThere: boolean;
  /** All displays that were connected when its own was last among them. */
  readonly connected: readonly Display[];
}

export function standOn(display: Display, connected: readonly Display[]): OutputPlace {
  return { display, isThere: true, connected };
}

/**
 * For an output whose display hasn't been there yet. Until it comes, the page is as large as on
 * another one, and its window beside them all.
 */
export function waitForDisplay(connected: readonly Display[]): OutputPlace | undefined {
  const [like] = connected;
  if (!like) return undefined;
  const x = Math.max(...connected.map(({ bounds }) => bounds.x + bounds.width));
  const display = { ...like, id: '', bounds: { ...like.bounds, x } };
  return { display, isThere: false, connected };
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
  const isNew = !before.connected.some(({ id }) => id === named?.id);
  const same = connected.find(({ id }) => id === before.display.id);
  const display = same ?? (isNew ? named : undefined);
  return display ? standOn(display, connected) : { ...before, isThere: false };
}

/**
 * A window that covers so much of a display stands on it. Some systems leave out the browser's shadow,
 * which is 10 pixels wide.
 */
const STRIP = 40;
/**
 * The window is higher than its display by so much. One that kept its size would for a moment be seen
 * on the display as it was beside it: systems draw anew only what gets another size.
 */
const MORE_HEIGHT = 200;

/**
 * Where the output's window is before it fills its display. It has tabs there, so all but a strip of
 * it lies where no display is: best above, where the strip is the end of its black page.
 */
export function besideDisplay({ display: { id, bounds }, connected }: OutputPlace): Rect {
  const { x, y, width } = bounds;
  const height = bounds.height + MORE_HEIGHT;
  const others = connected.filter((other) => other.id !== id);
  const free = [
    { x, y: y - height + STRIP, width, height },
    { x: x - width + STRIP, y, width, height },
    { x: x + width - STRIP, y, width, height },
    { x, y: y + bounds.height - STRIP, width, height },
  ].find((place) => !others.some((other) => overlap(place, other.bounds)));
  return free ?? bounds;
}
