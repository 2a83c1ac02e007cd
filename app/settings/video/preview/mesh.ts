import type { Point, VideoZone } from '../../../bridge/requests/video';
import type { Size } from '../../../morvane-core/video/box';
import { gridSize } from '../../../morvane-core/video/warp';
import { withMeshPoints } from '../../../morvane-core/video/zone-geometry';
import { within } from './box';

/** The points and lines by which a warped zone is bent. */

type Mesh = Pick<VideoZone, 'geometryMode' | 'meshPoints'>;

/** The points on the zone's edge, clockwise from the top left. */
export function perimeterOf(mesh: Mesh): Point[] {
  const [rows, columns] = linesOf(mesh);
  const [top = [], bottom = []] = [rows[0], rows.at(-1)];
  const [left = [], right = []] = [columns[0], columns.at(-1)];
  return [
    ...top,
    ...right.slice(1),
    ...bottom.slice(0, -1).reverse(),
    ...left.slice(1, -1).reverse(),
  ];
}

/** Its rows, then its columns. */
export function linesOf({ geometryMode, meshPoints }: Mesh): [rows: Point[][], columns: Point[][]] {
  const size = gridSize(geometryMode);
  const places = Array.from({ length: size }, (_, at) => at);
  return [
    places.map((row) => meshPoints.slice(row * size, (row + 1) * size)),
    places.map((column) => meshPoints.filter((_, at) => at % size === column)),
  ];
}

/** Moves one point, in fractions of the output. */
export function moveMeshPoint(
  zone: VideoZone,
  index: number,
  { x, y }: Point,
  output: Size,
): VideoZone {
  const moved = { x: within(x, 0, 1), y: within(y, 0, 1) };
  return withMeshPoints(zone, zone.meshPoints.with(index, moved), output);
}
