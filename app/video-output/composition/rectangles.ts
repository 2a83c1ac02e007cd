import { picturePart } from '../../morvane-core/video/picture-part';
import { cutMasks } from '../../page/video/mask-shapes';
import { contextOf, createCanvas, type Scene, type Surface } from './surface';

/** Rectangular zones that follow each other, each drawn over those before it. */
export function createRectangles(scene: Scene): Surface {
  const { layout, window, video } = scene;
  const canvas = createCanvas(window);
  const context = contextOf(canvas);
  const [across, down] = [window.width / layout.width, window.height / layout.height];
  const items = scene.zones.map((zone) => {
    const box = {
      x: zone.x * across,
      y: zone.y * down,
      width: Math.max(1, zone.width * across),
      height: Math.max(1, zone.height * down),
    };
    return { box, part: picturePart(video, scene, zone, box), masks: scene.masksOf(zone) };
  });

  return {
    canvas,
    draw({ picture, size }) {
      const scale = size.width / video.width;
      context.clearRect(0, 0, window.width, window.height);
      for (const { box, part, masks } of items) {
        context.fillRect(box.x, box.y, box.width, box.height);
        if (part) {
          const { sx, sy, sw, sh, dx, dy, dw, dh } = part;
          const source = [sx * scale, sy * scale, sw * scale, sh * scale] as const;
          context.drawImage(picture, ...source, box.x + dx, box.y + dy, dw, dh);
        }
        cutMasks(context, masks, layout, window, box);
      }
    },
  };
}
