import type { RowAt } from './row-drag';

/** Two clicks on a row that are no further apart are one double click, in time and on the screen. */
const APART_MS = 500;
const APART_PX = 12;

/**
 * Makes a double click of two clicks between which a hasty hand has slipped. The browser takes them
 * for single ones: no name would open, and what is typed then would run the show.
 */
export function joinClicks(rowAt: RowAt): void {
  let first: MouseEvent | null = null;

  const isDouble = (one: MouseEvent, other: MouseEvent) =>
    other.timeStamp - one.timeStamp < APART_MS &&
    Math.hypot(other.screenX - one.screenX, other.screenY - one.screenY) < APART_PX &&
    rowAt(other)?.row === rowAt(one)?.row;

  // A click elsewhere in between parts them.
  document.addEventListener('click', (click) => {
    // `detail` counts the clicks that the browser takes for one double click.
    const isSecond = click.detail === 1 && first !== null && isDouble(first, click);
    first = click.detail === 1 && !isSecond && rowAt(click) ? click : null;
    if (isSecond) click.target?.dispatchEvent(new MouseEvent('dblclick', click));
  });
}
