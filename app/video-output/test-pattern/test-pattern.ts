import type { TestPattern, VideoLayout, VideoZone } from '../../bridge/requests/video';
import type { Clock } from '../../morvane-core/clock';
import { orderedVisibleZones, zoneRuns } from '../../morvane-core/video/layer-order';
import { findElement } from '../../page/find-element';
import { oncePerFrame } from '../../page/once-per-frame';
import { drawZonePattern } from '../../page/video/test-pattern';
import { showPencilGuide } from './pencil-guide';

/** A canvas, and all that its picture comes from. */
interface Drawn {
  canvas: HTMLCanvasElement;
  from: string;
}

/** Shows the newest pattern that the settings window has sent. */
export function createTestPattern(clock: Clock) {
  const root = findElement('testPattern');
  let pattern: TestPattern | null = null;
  let drawn: Drawn[] = [];

  function draw(): void {
    if (!pattern) return;
    const size = { width: window.innerWidth, height: window.innerHeight };
    drawn = surfacesOf(pattern).map((zones, at) => {
      const { width, height, masks, layers } = pattern as TestPattern;
      const layout = { width, height, zones, masks, layers };
      const from = JSON.stringify([layout, size]);
      // While one zone is dragged, the others stay as they are.
      const known = drawn[at];
      return known?.from === from ? known : { from, canvas: drawSurface(layout, zones, size) };
    });
    root.replaceChildren(...drawn.map(({ canvas }) => canvas));
    showPencilGuide(pattern);
  }
  const drawSoon = oncePerFrame(clock, draw);
  window.addEventListener('resize', drawSoon);

  return (next: TestPattern) => {
    pattern = next;
    drawSoon();
  };
}

/** What is drawn on one canvas: rectangles that follow each other, or one warped zone. */
function surfacesOf(layout: VideoLayout): VideoZone[][] {
  return zoneRuns(orderedVisibleZones(layout)).flatMap(({ warped, zones }) =>
    warped ? zones.map((zone) => [zone]) : [zones],
  );
}

function drawSurface(
  layout: VideoLayout,
  zones: readonly VideoZone[],
  size: { width: number; height: number },
): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), size);
  const context = canvas.getContext('2d');
  if (context) for (const zone of zones) drawZonePattern(context, zone, layout, size);
  return canvas;
}
