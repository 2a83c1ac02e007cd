import type { Display, Rect } from './platform';

export function overlap(one: Rect, other: Rect): boolean {
  return (
    one.x < other.x + other.width &&
    other.x < one.x + one.width &&
    one.y < other.y + other.height &&
    other.y < one.y + one.height
  );
}

/** How much of a window lies behind another one: from 0 to 1. */
export function coveredPart(window: Rect, other: Rect): number {
  const [right, bottom] = [window.x + window.width, window.y + window.height];
  const width = Math.min(right, other.x + other.width) - Math.max(window.x, other.x);
  const height = Math.min(bottom, other.y + other.height) - Math.max(window.y, other.y);
  return (Math.max(0, width) * Math.max(0, height)) / (window.width * window.height);
}

/** Whether a window belongs to a display, where it may stick out. */
export function hasMiddleOn(display: Rect, { x, y, width, height }: Rect): boolean {
  const [middleX, middleY] = [x + width / 2 - display.x, y + height / 2 - display.y];
  return middleX >= 0 && middleY >= 0 && middleX < display.width && middleY < display.height;
}

/**
 * Whether both are the same place. The browser rounds edges to whole units, not always in the same way:
 * `unit` is how long one is here.
 */
export function isSamePlace(one: Rect, other: Rect, unit = 1): boolean {
  const [left, top] = [one.x - other.x, one.y - other.y];
  const right = left + one.width - other.width;
  const bottom = top + one.height - other.height;
  return [left, top, right, bottom].every((off) => Math.abs(off) <= unit);
}

/** Where a display is as its window system counts. */
export function toPixels({ bounds, scaleFactor }: Pick<Display, 'bounds' | 'scaleFactor'>): Rect {
  return {
    x: Math.round(bounds.x * scaleFactor),
    y: Math.round(bounds.y * scaleFactor),
    width: toPixelCount(bounds.width, scaleFactor),
    height: toPixelCount(bounds.height, scaleFactor),
  };
}

/**
 * The browser tells the size of a display in whole units, rounded up. Of the numbers of pixels that come to
 * so many units, displays have an even one.
 */
function toPixelCount(units: number, scaleFactor: number): number {
  const most = Math.floor(units * scaleFactor + 0.001);
  const even = most - (most % 2);
  return even > (units - 1) * scaleFactor ? even : most;
}
