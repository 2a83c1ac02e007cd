import type { Point, VideoMask } from '../../../bridge/requests/video';
import type { Size } from '../../../morvane-core/video/box';
import { VIDEO_LIMITS } from '../../../morvane-core/video/limits';
import { within } from './box';

/** Drawing a mask point by point. Until it is closed it covers the whole output and cuts nothing. */

/** A press so near to the first point closes the shape, in output pixels. */
const CLOSING_PIXELS = 12;

export function isBeingDrawn({ shape, closed }: Pick<VideoMask, 'shape' | 'closed'>): boolean {
  return shape === 'polygon' && !closed;
}

export function beginDrawing(mask: VideoMask, { width, height }: Size): VideoMask {
  return { ...mask, shape: 'polygon', points: [], closed: false, x: 0, y: 0, width, height };
}

/** Adds a point of the output, or closes the shape when the point lies on the first one. */
export function drawPoint(mask: VideoMask, at: Point): VideoMask {
  const [first] = mask.points;
  if (first && canBeClosed(mask)) {
    const start = toOutput(mask, first);
    if (Math.hypot(at.x - start.x, at.y - start.y) < CLOSING_PIXELS) return closeDrawing(mask);
  }
  if (mask.points.length >= VIDEO_LIMITS.points) return mask;
  const point = {
    x: within((at.x - mask.x) / mask.width, 0, 1),
    y: within((at.y - mask.y) / mask.height, 0, 1),
  };
  return { ...mask, points: [...mask.points, point] };
}

/** The finished shape, with a box that just holds it; with fewer than three points the same mask. */
export function closeDrawing(mask: VideoMask): VideoMask {
  if (!canBeClosed(mask)) return mask;
  const points = mask.points.map((point) => toOutput(mask, point));
  const [across, down] = [points.map(({ x }) => x), points.map(({ y }) => y)];
  const [x, y] = [Math.min(...across), Math.min(...down)];
  const width = Math.max(1, Math.max(...across) - x);
  const height = Math.max(1, Math.max(...down) - y);
  const inBox = points.map((point) => ({ x: (point.x - x) / width, y: (point.y - y) / height }));
  return { ...mask, x, y, width, height, points: inBox, closed: true };
}

function canBeClosed(mask: VideoMask): boolean {
  return isBeingDrawn(mask) && mask.points.length >= 3;
}

function toOutput({ x, y, width, height }: VideoMask, point: Point): Point {
  return { x: x + point.x * width, y: y + point.y * height };
}
