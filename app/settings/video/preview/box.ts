import type { Box, Size } from '../../../morvane-core/video/box';

/** Moving and resizing what has a rectangle on the output, in output pixels. */

export const HANDLES = ['tl', 'tm', 'tr', 'ml', 'mr', 'bl', 'bm', 'br'] as const;
/** The letters are the edges that it moves: left, right, top, bottom. */
export type Handle = (typeof HANDLES)[number];

/** A press hits a handle so near to its middle, in pixels of the screen. */
export const HANDLE_REACH = 10;

export interface Edges {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** Nothing gets smaller than this by hand, or it could hardly be found again. */
const SMALLEST = 16;

export function smallestOn(output: Size): number {
  return Math.min(SMALLEST, output.width, output.height);
}

export function moveBox(box: Box, dx: number, dy: number, output: Size): Box {
  return {
    ...box,
    x: within(box.x + dx, 0, output.width - box.width),
    y: within(box.y + dy, 0, output.height - box.height),
  };
}

export function resizeBox(
  { x, y, width, height }: Box,
  handle: Handle,
  dx: number,
  dy: number,
  output: Size,
): Edges {
  const smallest = smallestOn(output);
  const [right, bottom] = [x + width, y + height];
  return {
    left: handle.includes('l') ? within(x + dx, 0, right - smallest) : x,
    right: handle.includes('r') ? within(right + dx, x + smallest, output.width) : right,
    top: handle.startsWith('t') ? within(y + dy, 0, bottom - smallest) : y,
    bottom: handle.startsWith('b') ? within(bottom + dy, y + smallest, output.height) : bottom,
  };
}

/** In whole pixels. */
export function boxOf({ left, top, right, bottom }: Edges): Box {
  return {
    x: Math.round(left),
    y: Math.round(top),
    width: Math.round(right - left),
    height: Math.round(bottom - top),
  };
}

export function within(value: number, least: number, most: number): number {
  return Math.min(Math.max(0, most), Math.max(least, value));
}
