import type { Point, VideoMask } from '../../bridge/requests/video';
import type { Box } from './box';

/** An ellipse that fills the box, or a closed line through the points. */
export type MaskOutline =
  { readonly ellipse: Box } | { readonly ellipse?: undefined; readonly points: readonly Point[] };

const STAR_CORNERS = 10;
const INNER_CORNERS = 0.43;

/** The mask's shape in this box; null for a polygon that is still being drawn. */
export function maskOutline(
  { shape, points, closed }: Pick<VideoMask, 'shape' | 'points' | 'closed'>,
  box: Box,
): MaskOutline | null {
  switch (shape) {
    case 'ellipse':
      return { ellipse: box };
    case 'diamond':
      return { points: [at(box, 0.5, 0), at(box, 1, 0.5), at(box, 0.5, 1), at(box, 0, 0.5)] };
    case 'star':
      return { points: Array.from({ length: STAR_CORNERS }, (_, n) => starCorner(box, n)) };
    case 'polygon':
      if (!closed || points.length < 3) return null;
      return { points: points.map(({ x, y }) => at(box, x, y)) };
    default:
      return { points: [at(box, 0, 0), at(box, 1, 0), at(box, 1, 1), at(box, 0, 1)] };
  }
}

/** The corner `n` of a star, counted clockwise from the one at the top. */
function starCorner(box: Box, n: number): Point {
  const angle = (n / STAR_CORNERS) * 2 * Math.PI - Math.PI / 2;
  const radius = n % 2 === 0 ? 0.5 : 0.5 * INNER_CORNERS;
  return at(box, 0.5 + Math.cos(angle) * radius, 0.5 + Math.sin(angle) * radius);
}

/** A point of the box, told in fractions of it. */
function at({ x, y, width, height }: Box, right: number, down: number): Point {
  return { x: x + right * width, y: y + down * height };
}
