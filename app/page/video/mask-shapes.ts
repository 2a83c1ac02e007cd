import type { VideoMask } from '../../bridge/requests/video';
import { type Box, type Size, scaleBox } from '../../morvane-core/video/box';
import { maskOutline } from '../../morvane-core/video/mask-outline';

export type Context2D = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** Begins a path and adds the mask's shape in this box. False when there is nothing to fill. */
function canvasMaskPath(context: Context2D, mask: VideoMask, box: Box): boolean {
  const outline = maskOutline(mask, box);
  context.beginPath();
  if (!outline) return false;
  if (outline.ellipse) {
    const [rx, ry] = [box.width / 2, box.height / 2];
    context.ellipse(box.x + rx, box.y + ry, rx, ry, 0, 0, 2 * Math.PI);
  } else {
    for (const { x, y } of outline.points) context.lineTo(x, y);
  }
  context.closePath();
  return true;
}

/**
 * Cuts the masks out of what the context holds. The context stands for the whole output, drawn this
 * large; `within` limits the cuts to a part of it.
 */
export function cutMasks(
  context: Context2D,
  masks: readonly VideoMask[],
  output: Size,
  size: Size,
  within?: Box,
): void {
  if (masks.length === 0) return;
  context.save();
  if (within) {
    context.beginPath();
    context.rect(within.x, within.y, within.width, within.height);
    context.clip();
  }
  context.globalCompositeOperation = 'destination-out';
  context.fillStyle = '#000';
  for (const mask of masks) {
    context.globalAlpha = mask.opacity / 100;
    if (canvasMaskPath(context, mask, scaleBox(mask, output, size))) context.fill();
  }
  context.restore();
}
