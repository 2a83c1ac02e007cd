import { picturePart } from '../../morvane-core/video/picture-part';
import { precomputeWarpTriangles } from '../../morvane-core/video/warp';
import { cutMasks } from '../../page/video/mask-shapes';
import { createShader } from './shader';
import { contextOf, createCanvas, type Scene, type Surface } from './surface';

/** The corners of zones that are cut by the same masks, which are drawn in one go. */
interface Batch {
  masks: Scene['layout']['masks'];
  /** For each corner: x, y and depth on the window, and its place in the video. */
  corners: number[];
}

const NUMBERS_A_CORNER = 5;
/** A place in the video that is black. */
const OUTSIDE = -1;

/** Warped zones that follow each other, on the graphics device; null where there is none. */
export function createWarpedRun(scene: Scene, signal: AbortSignal): Surface | null {
  const { layout, window } = scene;
  const canvas = createCanvas(window);
  const gl = canvas.getContext('webgl', { antialias: false });
  if (!gl) return null;
  const shader = createShader(gl);
  const batches = batchesOf(scene).map(({ masks, corners }) => ({
    uncovered: shader.createTexture(drawUncovered(masks, layout, window)),
    corners: shader.createBuffer(corners),
    count: corners.length / NUMBERS_A_CORNER,
  }));
  const video = shader.createTexture();
  // Otherwise a lost graphics device would never come back.
  canvas.addEventListener('webglcontextlost', (event) => event.preventDefault(), { signal });
  // Gives the graphics device back: a browser that has lent it too often takes it from the oldest
  // canvas, whether that is in use or not.
  signal.addEventListener('abort', () => gl.getExtension('WEBGL_lose_context')?.loseContext());

  return {
    canvas,
    draw({ picture }) {
      if (gl.isContextLost()) return;
      shader.clear();
      shader.fill(video, picture);
      for (const { uncovered, corners, count } of batches) {
        shader.draw({ video, uncovered, corners, count });
      }
    },
  };
}

/**
 * Each zone covers those before it, and within a zone its later triangles cover the earlier ones
 * before masks cut the whole. So a zone's triangles are drawn from the last to the first, and what
 * lies deeper than what is there already isn't drawn at all.
 */
function batchesOf(scene: Scene): Batch[] {
  const batches: Batch[] = [];
  const zones = scene.zones.map((zone) => ({
    masks: scene.masksOf(zone),
    zone,
    triangles: precomputeWarpTriangles(zone, 1, 1),
  }));
  const count = zones.reduce((sum, { triangles }) => sum + triangles.length, 0);
  let before = 0;
  for (const { masks, zone, triangles } of zones) {
    const toVideo = placeInVideo(scene, zone);
    const last = batches.at(-1);
    const isSame = last && JSON.stringify(last.masks) === JSON.stringify(masks);
    const batch = isSame ? last : { masks, corners: [] };
    if (!isSame) batches.push(batch);
    for (const [at, { src, dst }] of [...triangles.entries()].reverse()) {
      const depth = 1 - (2 * (before + at + 1)) / (count + 1);
      for (const corner of [0, 1, 2] as const) {
        const { x, y } = dst[corner];
        batch.corners.push(2 * x - 1, 1 - 2 * y, depth, ...toVideo(src[corner]));
      }
    }
    before += triangles.length;
  }
  return batches;
}

/** Finds the place in the video for one in the zone's picture, both told in fractions. */
function placeInVideo(scene: Scene, zone: Scene['zones'][number]) {
  const { video, window } = scene;
  const part = picturePart(video, scene, zone, window);
  return ({ x, y }: { x: number; y: number }): [number, number] => {
    if (!part) return [OUTSIDE, OUTSIDE];
    const { sx, sy, sw, sh, dx, dy, dw, dh } = part;
    return [
      (sx + ((x * window.width - dx) / dw) * sw) / video.width,
      (sy + ((y * window.height - dy) / dh) * sh) / video.height,
    ];
  };
}

/** A picture that is opaque where the masks leave the zones alone. */
function drawUncovered(
  masks: Scene['layout']['masks'],
  layout: Scene['layout'],
  window: Scene['window'],
): HTMLCanvasElement {
  const canvas = createCanvas(masks.length > 0 ? window : { width: 1, height: 1 });
  const context = contextOf(canvas);
  context.fillRect(0, 0, canvas.width, canvas.height);
  cutMasks(context, masks, layout, window);
  return canvas;
}
