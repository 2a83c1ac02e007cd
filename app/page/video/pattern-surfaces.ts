import type { VideoLayout, VideoMask, VideoZone } from '../../bridge/requests/video';
import { type Size, scaleBox } from '../../morvane-core/video/box';
import {
  activeMasksForZone,
  orderedVisibleZones,
  zoneRuns,
} from '../../morvane-core/video/layer-order';
import { precomputeWarpTriangles } from '../../morvane-core/video/warp';
import { type Context2D, cutMasks } from './mask-shapes';
import { drawTavolenPattern } from './pattern-picture';
import { warpTriangle } from './warp-triangle';

/** Shows the test pattern of an output: bent, cut and stacked as a video would be. */
export interface PatternSurfaces {
  /** Draws the pattern in this size, and of it only what has changed since the last time. */
  draw(layout: VideoLayout, size: Size): void;
}

/** A zone with the masks that cut it. */
interface Part {
  zone: VideoZone;
  masks: readonly VideoMask[];
}

interface Surface {
  canvas: HTMLCanvasElement;
  /** A text of all that the canvas shows: it is only drawn again when that changes. */
  from: string;
}

/** A picture that is made again only when the text of all that it shows has changed. */
interface Kept {
  picture: OffscreenCanvas;
  from: string;
}

/**
 * The surfaces live as long as the page. `redraw` is called when the pattern has to be drawn again.
 */
export function createPatternSurfaces(root: HTMLElement, redraw: () => void): PatternSurfaces {
  let surfaces: Surface[] = [];
  /** By the zones' ids, before masks cut them: a mask that moves doesn't have them bent again. */
  let bent = new Map<string, Kept>();
  let flat: Kept | null = null;

  /** The picture that is bent, as large as the output. It names the output's resolution. */
  function flatPicture(layout: VideoLayout, size: Size): Kept {
    const from = JSON.stringify([size, layout.width, layout.height]);
    if (flat?.from === from) return flat;
    const picture = new OffscreenCanvas(size.width, size.height);
    drawTavolenPattern(contextOf(picture), size, layout);
    flat = { picture, from };
    return flat;
  }

  function bentPicture(zone: VideoZone, layout: VideoLayout, size: Size): Kept {
    const source = flatPicture(layout, size);
    const from = JSON.stringify([zone.geometryMode, zone.meshPoints, source.from]);
    const known = bent.get(zone.id);
    if (known?.from === from) return known;
    const picture = new OffscreenCanvas(size.width, size.height);
    const context = contextOf(picture);
    for (const triangle of precomputeWarpTriangles(zone, size.width, size.height)) {
      warpTriangle(context, source.picture, triangle);
    }
    return { picture, from };
  }

  // The pattern's texts have the application's font only once somebody has asked for it.
  document.fonts.addEventListener('loadingdone', () => {
    surfaces = surfaces.map(({ canvas }) => ({ canvas, from: '' }));
    bent = new Map();
    flat = null;
    redraw();
  });

  return {
    draw(layout, size) {
      const stillBent = new Map<string, Kept>();
      const drawPart = (context: Context2D, { zone, masks }: Part) => {
        if (zone.geometryMode === 'transform') {
          drawRectangle(context, zone, masks, layout, size);
          return;
        }
        const { picture } = stillBent.get(zone.id) as Kept;
        context.drawImage(picture, 0, 0);
        cutMasks(context, masks, layout, size);
      };

      surfaces = partsOf(layout).map((parts, at) => {
        for (const { zone } of parts) {
          if (zone.geometryMode !== 'transform') {
            stillBent.set(zone.id, bentPicture(zone, layout, size));
          }
        }
        const from = JSON.stringify([parts, size, layout.width, layout.height]);
        const known = surfaces[at];
        if (known?.from === from) return known;
        const canvas = known?.canvas ?? document.createElement('canvas');
        // Setting its size also clears the canvas.
        Object.assign(canvas, size);
        const context = contextOf(canvas);
        for (const part of parts) drawPart(context, part);
        return { canvas, from };
      });
      bent = stillBent;
      const canvases = surfaces.map(({ canvas }) => canvas);
      const isShown = canvases.every((canvas, at) => canvas === root.children[at]);
      if (!isShown || canvases.length !== root.children.length) root.replaceChildren(...canvases);
    },
  };
}

/** What is drawn on one canvas: rectangles that follow each other, or one warped zone. */
function partsOf(layout: VideoLayout): Part[][] {
  const toPart = (zone: VideoZone) => ({ zone, masks: activeMasksForZone(layout, zone) });
  return zoneRuns(orderedVisibleZones(layout)).flatMap(({ warped, zones }) =>
    warped ? zones.map((zone) => [toPart(zone)]) : [zones.map(toPart)],
  );
}

function drawRectangle(
  context: Context2D,
  zone: VideoZone,
  masks: readonly VideoMask[],
  layout: VideoLayout,
  size: Size,
): void {
  const box = scaleBox(zone, layout, size);
  context.save();
  context.translate(box.x, box.y);
  context.beginPath();
  context.rect(0, 0, box.width, box.height);
  context.clip();
  drawTavolenPattern(context, box, zone);
  context.restore();
  cutMasks(context, masks, layout, size, box);
}

function contextOf(canvas: HTMLCanvasElement): CanvasRenderingContext2D;
function contextOf(canvas: OffscreenCanvas): OffscreenCanvasRenderingContext2D;
function contextOf(canvas: HTMLCanvasElement | OffscreenCanvas): Context2D {
  const context = canvas.getContext('2d') as Context2D | null;
  if (!context) throw new Error('The browser has no room for another canvas.');
  return context;
}
