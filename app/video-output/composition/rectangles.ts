import { scaleBox } from '../../morvane-core/video/box';
import { picturePart } from '../../morvane-core/video/picture-part';
import { cutMasks } from '../../page/video/mask-shapes';
import { contextOf, createCanvas, drawPart, type Scene, type Surface } from './surface';

/** Rectangular zones that follow each other, each drawn over those before it. */
export function createRectangles(scene: Scene): Surface {
  const { layout, window, video } = scene;
  const canvas = createCanvas(window);
  const context = contextOf(canvas);
  const items = scene.zones.map((zone) => {
    const { x, y, width, height } = scaleBox(zone, layout, window);
    const box = { x, y, width: Math.max(1, width), height: Math.max(1, height) };
    return { box, part: picturePart(video, scene, zone, box), masks: scene.masksOf(zone) };
  });

  return {
    canvas,
    draw(frame) {
      context.clearRect(0, 0, window.width, window.height);
      for (const { box, part, masks } of items) {
        context.fillRect(box.x, box.y, box.width, box.height);
        if (part) drawPart(context, frame, video, part, box);
        cutMasks(context, masks, layout, window, box);
      }
    },
  };
}
