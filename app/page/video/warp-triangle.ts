import {
  affineTransform,
  expandWarpTriangle,
  type WarpTriangle,
} from '../../morvane-core/video/warp';
import type { Context2D } from './mask-shapes';

/** Draws the part of the picture inside the triangle `src` onto the triangle `dst`. */
export function warpTriangle(
  context: Context2D,
  picture: CanvasImageSource,
  triangle: WarpTriangle,
): void {
  const map = affineTransform(triangle);
  if (!map) return;
  context.save();
  context.beginPath();
  for (const { x, y } of expandWarpTriangle(triangle.dst)) context.lineTo(x, y);
  context.closePath();
  context.clip();
  context.transform(...map);
  context.drawImage(picture, 0, 0);
  context.restore();
}
