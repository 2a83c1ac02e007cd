import type { Point, VideoZone } from '../../bridge/requests/video';

/** How a picture is bent onto the points of a zone. */

export type Triangle = readonly [Point, Point, Point];

/** A part of the picture, and where it comes to lie. */
export interface WarpTriangle {
  src: Triangle;
  dst: Triangle;
}

const GRID_SIZES = { transform: 0, vertex: 2, mesh3: 3, mesh4: 4 };

/** How many points a side a zone has; a rectangle has none. */
export function gridSize(mode: VideoZone['geometryMode']): number {
  return GRID_SIZES[mode];
}

/**
 * Two triangles for each cell of the mesh, for a picture and an output of this size. Later ones lie
 * above earlier ones. None when points are missing.
 */
export function precomputeWarpTriangles(
  { geometryMode, meshPoints }: Pick<VideoZone, 'geometryMode' | 'meshPoints'>,
  width: number,
  height: number,
): WarpTriangle[] {
  const size = gridSize(geometryMode);
  if (size === 0 || meshPoints.length !== size ** 2) return [];

  const corner = (row: number, column: number) => {
    const { x, y } = meshPoints[row * size + column] as Point;
    return {
      src: { x: (column / (size - 1)) * width, y: (row / (size - 1)) * height },
      dst: { x: clamp01(x) * width, y: clamp01(y) * height },
    };
  };
  const triangles: WarpTriangle[] = [];
  for (let row = 0; row < size - 1; row += 1) {
    for (let column = 0; column < size - 1; column += 1) {
      const topLeft = corner(row, column);
      const topRight = corner(row, column + 1);
      const bottomRight = corner(row + 1, column + 1);
      const bottomLeft = corner(row + 1, column);
      for (const [a, b, c] of [
        [topLeft, topRight, bottomRight],
        [topLeft, bottomRight, bottomLeft],
      ] as const) {
        triangles.push({ src: [a.src, b.src, c.src], dst: [a.dst, b.dst, c.dst] });
      }
    }
  }
  return triangles;
}

/** The triangle with its corners so much further from its centre, so that neighbours leave no seam. */
export function expandWarpTriangle([a, b, c]: Triangle, distance = 0.85): Triangle {
  const centre = { x: (a.x + b.x + c.x) / 3, y: (a.y + b.y + c.y) / 3 };
  const expand = ({ x, y }: Point) => {
    const [dx, dy] = [x - centre.x, y - centre.y];
    const length = Math.hypot(dx, dy) || 1;
    return { x: x + (dx / length) * distance, y: y + (dy / length) * distance };
  };
  return [expand(a), expand(b), expand(c)];
}

/** x' = a·x + c·y + e and y' = b·x + d·y + f, as a canvas takes it. */
export type AffineMap = [a: number, b: number, c: number, d: number, e: number, f: number];

/** What brings one triangle onto the other; null when the first one has no area. */
export function affineTransform({ src, dst }: WarpTriangle): AffineMap | null {
  const [s0, s1, s2] = src;
  const area = s0.x * (s1.y - s2.y) + s1.x * (s2.y - s0.y) + s2.x * (s0.y - s1.y);
  if (Math.abs(area) < 1e-8) return null;
  const solve = (d0: number, d1: number, d2: number) =>
    [
      (d0 * (s1.y - s2.y) + d1 * (s2.y - s0.y) + d2 * (s0.y - s1.y)) / area,
      (d0 * (s2.x - s1.x) + d1 * (s0.x - s2.x) + d2 * (s1.x - s0.x)) / area,
      (d0 * (s1.x * s2.y - s2.x * s1.y) +
        d1 * (s2.x * s0.y - s0.x * s2.y) +
        d2 * (s0.x * s1.y - s1.x * s0.y)) /
        area,
    ] as const;
  const [a, c, e] = solve(dst[0].x, dst[1].x, dst[2].x);
  const [b, d, f] = solve(dst[0].y, dst[1].y, dst[2].y);
  return [a, b, c, d, e, f];
}

function clamp01(value: number): number {
  return Math.min(1, Math.max(0, value));
}
