import type { Point, VideoZone } from '../../bridge/requests/video';
import type { Box, Size } from './box';
import { gridSize } from './warp';

/** How zones lie on their output, as rectangles or bent by the points of a mesh. */

type Mode = VideoZone['geometryMode'];

/** Points at the same distances over a part of the output, row by row, as fractions of the output. */
export function makeZoneMeshPointsInBounds(size: number, box: Box, output: Size): Point[] {
  return gridOf(size, (right, down) => ({
    x: (box.x + right * box.width) / output.width,
    y: (box.y + down * box.height) / output.height,
  }));
}

/** The least rectangle around all points, in output pixels; without points the zone's own. */
export function zoneBoundsFromPoints(zone: VideoZone, output: Size): Box {
  const { x, y, width, height, meshPoints } = zone;
  if (meshPoints.length === 0) return { x, y, width, height };
  const [across, down] = [meshPoints.map((point) => point.x), meshPoints.map((point) => point.y)];
  const left = Math.min(...across) * output.width;
  const top = Math.min(...down) * output.height;
  return {
    x: left,
    y: top,
    width: Math.max(1, Math.max(...across) * output.width - left),
    height: Math.max(1, Math.max(...down) * output.height - top),
  };
}

/** The zone with these points, and the rectangle that they take. */
export function withMeshPoints(
  zone: VideoZone,
  meshPoints: readonly Point[],
  output: Size,
): VideoZone {
  const bent = { ...zone, meshPoints };
  return { ...bent, ...zoneBoundsFromPoints(bent, output) };
}

/** The zone in another mode, where it was and, as far as the mode can hold it, in its shape. */
export function setZoneGeometryMode(zone: VideoZone, output: Size, mode: Mode): VideoZone {
  if (mode === zone.geometryMode) return zone;
  const box = zoneBoundsFromPoints(zone, output);
  const size = gridSize(mode);
  const points = size === 0 ? [] : resampled(zone, size, box, output);
  return inMode({ ...zone, ...box }, mode, points, output);
}

export function resetZoneToFullOutput(zone: VideoZone, output: Size): VideoZone {
  const box = { x: 0, y: 0, ...output };
  const size = gridSize(zone.geometryMode);
  const points = makeZoneMeshPointsInBounds(size, box, output);
  return inMode({ ...zone, ...box }, zone.geometryMode, points, output);
}

function inMode(zone: VideoZone, mode: Mode, points: readonly Point[], output: Size): VideoZone {
  const size = gridSize(mode);
  const moded = { ...zone, geometryMode: mode, meshRows: size, meshCols: size };
  return withMeshPoints(moded, points, output);
}

/** More or fewer points on the surface that the zone's old ones span. */
function resampled(zone: VideoZone, size: number, box: Box, output: Size): Point[] {
  const oldSize = gridSize(zone.geometryMode);
  if (oldSize === 0) return makeZoneMeshPointsInBounds(size, box, output);
  const at = (row: number, column: number) => zone.meshPoints[row * oldSize + column] as Point;
  return gridOf(size, (right, down) => {
    const [x, y] = [right * (oldSize - 1), down * (oldSize - 1)];
    const column = Math.min(oldSize - 2, Math.floor(x));
    const row = Math.min(oldSize - 2, Math.floor(y));
    const upper = between(at(row, column), at(row, column + 1), x - column);
    const lower = between(at(row + 1, column), at(row + 1, column + 1), x - column);
    return between(upper, lower, y - row);
  });
}

function between(from: Point, to: Point, part: number): Point {
  return { x: from.x * (1 - part) + to.x * part, y: from.y * (1 - part) + to.y * part };
}

function gridOf(size: number, pointAt: (right: number, down: number) => Point): Point[] {
  return Array.from({ length: size ** 2 }, (_, at) =>
    pointAt((at % size) / (size - 1), Math.floor(at / size) / (size - 1)),
  );
}
