import { picturePart } from '../../morvane-core/video/picture-part';
import { precomputeWarpTriangles } from '../../morvane-core/video/warp';
import { cutMasks } from '../../page/video/mask-shapes';
import { warpTriangle } from '../../page/video/warp-triangle';
import { contextOf, createCanvas, drawPart, type Scene, type Surface } from './surface';

/**
 * A warped zone, drawn triangle by triangle, for machines that can't do it on a graphics device.
 */
export function createWarpedZone(scene: Scene, zone: Scene['zones'][number]): Surface {
  const { layout, window, video } = scene;
  const canvas = createCanvas(window);
  const context = contextOf(canvas);
  const unbent = createCanvas(window);
  const unbentContext = contextOf(unbent);
  const triangles = precomputeWarpTriangles(zone, window.width, window.height);
  const part = picturePart(video, scene, zone, window);
  const masks = scene.masksOf(zone);

  return {
    canvas,
    draw(frame) {
      unbentContext.fillRect(0, 0, window.width, window.height);
      if (part) drawPart(unbentContext, frame, video, part);
      context.clearRect(0, 0, window.width, window.height);
      for (const triangle of triangles) warpTriangle(context, unbent, triangle);
      cutMasks(context, masks, layout, window);
    },
  };
}
