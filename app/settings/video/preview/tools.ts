import { html, svg } from 'lit-html';
import type { Point, VideoMask, VideoZone } from '../../../bridge/requests/video';
import { type Box, type Size, scaleBox } from '../../../morvane-core/video/box';
import { maskOutline } from '../../../morvane-core/video/mask-outline';
import { zoneBoundsFromPoints } from '../../../morvane-core/video/zone-geometry';
import type { Selected } from '../mapping';
import { HANDLE_REACH, HANDLES, type Handle } from './box';
import { linesOf, perimeterOf } from './mesh';
import { isBeingDrawn } from './pencil';
import type { Guides } from './snap';

/**
 * What can be grabbed in the preview, above the picture: outlines, handles, points, names, guides.
 * It is drawn in pixels of the screen, so that nothing gets larger or smaller with the zoom.
 */

interface Shown {
  selected: Selected;
  output: Size;
  /** How large the output is drawn. */
  surface: Size;
  guides: Guides;
}

type ToScreen = (point: Point) => Point;

/** The radius of what is seen of a handle. */
const SEEN = 5;

export function drawTools({ selected, output, surface, guides }: Shown) {
  const { zones, masks } = selected.output;
  const [across, down] = [surface.width / output.width, surface.height / output.height];
  const toScreen: ToScreen = ({ x, y }) => ({ x: x * across, y: y * down });
  const fromFraction: ToScreen = ({ x, y }) => ({ x: x * surface.width, y: y * surface.height });
  const isActive = ({ id }: { id: string }) =>
    selected.type !== 'output' && selected.item.id === id;
  const toBox = (item: Box) => scaleBox(item, output, surface);

  const layers = [
    ...zones.map((zone) => ({
      isActive: isActive(zone),
      view:
        zone.geometryMode === 'transform'
          ? rectangleZone(zone, toBox(zone), isActive(zone))
          : warpedZone(zone, fromFraction, isActive(zone)),
      name: nameOf(zone, toBox(zoneBoundsFromPoints(zone, output))),
    })),
    ...masks.map((mask) => ({
      isActive: isActive(mask),
      view: maskView(mask, toBox(mask), isActive(mask)),
      name: nameOf(mask, toBox(mask)),
    })),
  ];
  // What is selected can be grabbed wherever it lies.
  const ordered = [
    ...layers.filter(({ isActive }) => !isActive),
    ...layers.filter(({ isActive }) => isActive),
  ];
  const { x, y } = toScreen({ x: guides.x ?? 0, y: guides.y ?? 0 });
  return html`<svg width=${surface.width} height=${surface.height}>
      ${ordered.map(({ view }) => view)}
      ${guides.x === null ? null : svg`<path class="guide" d="M${x} 0V${surface.height}"></path>`}
      ${guides.y === null ? null : svg`<path class="guide" d="M0 ${y}H${surface.width}"></path>`}
    </svg>
    ${ordered.map(({ name }) => name)}`;
}

function rectangleZone(zone: VideoZone, box: Box, isActive: boolean) {
  return svg`<g data-zone=${zone.id} class=${classOf(zone, isActive)}>
    <rect class="hit" x=${box.x} y=${box.y} width=${box.width} height=${box.height}></rect>
    ${line(cornersOf(box), 'closed')}
    ${isActive ? resizeHandles(box) : null}
  </g>`;
}

function warpedZone(zone: VideoZone, toScreen: ToScreen, isActive: boolean) {
  const [rows, columns] = linesOf(zone);
  return svg`<g data-zone=${zone.id} class=${classOf(zone, isActive)}>
    <polygon class="hit" points=${pointsText(perimeterOf(zone).map(toScreen))}></polygon>
    ${[...rows, ...columns].map((points) => line(points.map(toScreen), 'open'))}
    ${
      isActive
        ? zone.meshPoints.map((point, at) => svg`<g data-point=${at}>${grip(toScreen(point))}</g>`)
        : null
    }
  </g>`;
}

function maskView(mask: VideoMask, box: Box, isActive: boolean) {
  const points = mask.points.map(({ x, y }) => ({
    x: box.x + x * box.width,
    y: box.y + y * box.height,
  }));
  const isDrawn = isBeingDrawn(mask);
  return svg`<g data-mask=${mask.id} class="${classOf(mask, isActive)} mask">
    <rect class="hit" x=${box.x} y=${box.y} width=${box.width} height=${box.height}></rect>
    ${isDrawn ? line(points, 'open', 'dashed') : outlineOf(mask, box)}
    ${isActive && mask.shape === 'polygon' ? points.map((point) => ring(point, SEEN)) : null}
    ${isActive && !isDrawn ? [line(cornersOf(box), 'closed', 'frame'), resizeHandles(box)] : null}
  </g>`;
}

function outlineOf(mask: VideoMask, box: Box) {
  const outline = maskOutline(mask, box);
  if (!outline) return null;
  if (!outline.ellipse) return line(outline.points, 'closed', 'dashed');
  const [rx, ry] = [box.width / 2, box.height / 2];
  return ['edge', 'core'].map(
    (part) =>
      svg`<ellipse class="${part} dashed" cx=${box.x + rx} cy=${box.y + ry} rx=${rx} ry=${ry}></ellipse>`,
  );
}

function classOf({ visible }: { visible: boolean }, isActive: boolean): string {
  return `layer ${isActive ? 'active' : ''} ${visible ? '' : 'not-shown'}`;
}

const PLACES: Readonly<Record<Handle, readonly [right: number, down: number]>> = {
  tl: [0, 0],
  tm: [0.5, 0],
  tr: [1, 0],
  ml: [0, 0.5],
  mr: [1, 0.5],
  bl: [0, 1],
  bm: [0.5, 1],
  br: [1, 1],
};

function resizeHandles({ x, y, width, height }: Box) {
  return HANDLES.map((handle) => {
    const [right, down] = PLACES[handle];
    const at = { x: x + right * width, y: y + down * height };
    return svg`<g data-handle=${handle}>${grip(at)}</g>`;
  });
}

/** A sign that is open in the middle, so that what is being placed can be seen. */
function grip(at: Point) {
  return [
    svg`<circle class="hit" cx=${at.x} cy=${at.y} r=${HANDLE_REACH}></circle>`,
    ring(at, SEEN),
  ];
}

function ring({ x, y }: Point, radius: number) {
  return ['edge', 'core'].map(
    (part) => svg`<circle class=${part} cx=${x} cy=${y} r=${radius}></circle>`,
  );
}

/** A light line with a dark edge, so that it is seen on black and on the picture. */
function line(points: readonly Point[], ends: 'open' | 'closed', kind = '') {
  const text = pointsText(points);
  return ['edge', 'core'].map((part) =>
    ends === 'closed'
      ? svg`<polygon class="${part} ${kind}" points=${text}></polygon>`
      : svg`<polyline class="${part} ${kind}" points=${text}></polyline>`,
  );
}

function cornersOf({ x, y, width, height }: Box): Point[] {
  const [right, bottom] = [x + width, y + height];
  return [
    { x, y },
    { x: right, y },
    { x: right, y: bottom },
    { x, y: bottom },
  ];
}

function pointsText(points: readonly Point[]): string {
  return points.map(({ x, y }) => `${x},${y}`).join(' ');
}

function nameOf({ name }: { name: string }, { x, y, width }: Box) {
  const place = `left: ${x}px; top: ${y}px; max-width: ${Math.max(0, width)}px`;
  return html`<span class="layer-name free-text" data-i18n-ignore style=${place}>${name}</span>`;
}
