import type { RowAt } from './row-drag';

/** Two presses on a row that are no further apart are one double click, in time and on the screen. */
const APART_MS = 500;
const APART_PX = 12;

/** A click on a row, by the press that began it. */
interface RowClick {
  row: HTMLElement;
  press: PointerEvent;
}

/**
 * Makes a double click of two clicks between which a hasty hand has slipped. The browser takes them
 * for single ones: no name would open, and what is typed then would run the show.
 */
export function joinClicks(rowAt: RowAt): void {
  let press: PointerEvent | null = null;
  let first: RowClick | null = null;

  document.addEventListener(
    'pointerdown',
    (event) => {
      press = event;
    },
    { capture: true },
  );
  // A click elsewhere in between parts them.
  document.addEventListener('click', (click) => {
    const row = rowAt(click)?.row;
    // `detail` counts the clicks that the browser takes for one double click.
    const next = press && row && click.detail === 1 ? { row, press } : null;
    const isSecond = first !== null && next !== null && hasSlippedBetween(first, next);
    first = isSecond ? null : next;
    if (isSecond) click.target?.dispatchEvent(new MouseEvent('dblclick', click));
  });
}

/** Where nothing has slipped, the browser's count is right. */
function hasSlippedBetween(one: RowClick, other: RowClick): boolean {
  const { screenX, screenY, timeStamp } = other.press;
  const slip = Math.hypot(screenX - one.press.screenX, screenY - one.press.screenY);
  const isSoon = timeStamp - one.press.timeStamp < APART_MS;
  return other.row === one.row && isSoon && slip > 0 && slip < APART_PX;
}
