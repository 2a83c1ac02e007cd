import type { VideoLayout, VideoZone } from '../../bridge/requests/video';
import { activeMasksForZone } from '../../morvane-core/video/layer-order';
import { precomputeWarpTriangles } from '../../morvane-core/video/warp';
import { type Context2D, cutMasks, type Size } from './mask-shapes';
import { drawTavolenPattern } from './pattern-picture';
import { warpTriangle } from './warp-triangle';

/**
 * Draws the test pattern of one zone as its output shows it: warped, and with the holes that masks
 * cut. The context stands for the whole output, drawn this large.
 *
 * Rectangles of one run (`zoneRuns`) share a context, and each warped zone has its own, or a hole
 * would show something else than it does in a video.
 */
export function drawZonePattern(
  context: Context2D,
  zone: VideoZone,
  layout: VideoLayout,
  size: Size,
): void {
  const masks = activeMasksForZone(layout, zone);
  if (zone.geometryMode !== 'transform') {
    drawWarped(context, zone, layout, size);
    cutMasks(context, masks, layout, size);
    return;
  }
  const [across, down] = [size.width / layout.width, size.height / layout.height];
  const box = {
    x: zone.x * across,
    y: zone.y * down,
    width: zone.width * across,
    height: zone.height * down,
  };
  context.save();
  context.translate(box.x, box.y);
  context.beginPath();
  context.rect(0, 0, box.width, box.height);
  context.clip();
  drawTavolenPattern(context, box, zone);
  context.restore();
  cutMasks(context, masks, layout, size, box);
}

function drawWarped(context: Context2D, zone: VideoZone, layout: VideoLayout, size: Size): void {
  const triangles = precomputeWarpTriangles(zone, size.width, size.height);
  const picture = new OffscreenCanvas(Math.ceil(size.width), Math.ceil(size.height));
  const pictureContext = picture.getContext('2d');
  if (!pictureContext) return;
  drawTavolenPattern(pictureContext, size, layout);
  for (const triangle of triangles) warpTriangle(context, picture, triangle);
}
