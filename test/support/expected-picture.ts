/** What an output should show of one frame, told pixel by pixel and without a canvas. */
import type { VideoLayout, VideoMask, VideoZone } from '../../app/bridge/requests/video';
import type { Picture } from './pictures';

export interface Expected {
  layout: VideoLayout;
  playbackMode: string;
  /** From the lowest to the topmost, each with the masks that cut it. */
  zones: readonly { zone: VideoZone; masks: readonly VideoMask[] }[];
}

interface Colour {
  rgb: readonly number[];
  /** How much of it there is. */
  alpha: number;
  /** Pixels of one kind follow from each other; between two kinds there is an edge. */
  kind: string;
}

const NOTHING: Colour = { rgb: [0, 0, 0], alpha: 0, kind: '' };

/** Answers how many of the pixels differ that don't lie at an edge, in percent. */
export function differenceInPercent(seen: Picture, frame: Picture, expected: Expected): number {
  const { width, height, data } = seen;
  const pixels = Array.from({ length: width * height }, (_, at) =>
    colourAt(
      frame,
      expected,
      ((at % width) + 0.5) / width,
      (Math.floor(at / width) + 0.5) / height,
    ),
  );
  let compared = 0;
  let different = 0;
  for (let y = 2; y < height - 2; y += 1) {
    for (let x = 2; x < width - 2; x += 1) {
      const at = y * width + x;
      const pixel = pixels[at] ?? NOTHING;
      const isInside = [-2, 2, -2 * width, 2 * width, 2 * width + 2, 2 * width - 2].every(
        (step) => pixels[at + step]?.kind === pixel.kind && pixels[at - step]?.kind === pixel.kind,
      );
      if (!isInside) continue;
      compared += 1;
      if (pixel.rgb.some((value, i) => Math.abs(value - (data[3 * at + i] ?? 0)) > 3)) {
        different += 1;
      }
    }
  }
  return (100 * different) / compared;
}

/** At this place of the output, told in fractions of it. */
function colourAt(frame: Picture, expected: Expected, x: number, y: number): Colour {
  let below = NOTHING;
  let run = NOTHING;
  for (const { zone, masks } of expected.zones) {
    const isWarped = zone.geometryMode !== 'transform';
    if (isWarped) {
      below = over(run, below);
      run = NOTHING;
    }
    const own = zoneAt(frame, expected, zone, x, y);
    if (!own) continue;
    const { width, height } = expected.layout;
    const holes = masks.filter((mask) => isIn(mask, x * width, y * height));
    const left = holes.reduce((rest, { opacity }) => rest * (1 - opacity / 100), 1);
    const cut = { ...own, alpha: left, kind: [own.kind, ...holes.map(({ id }) => id)].join() };
    if (isWarped) below = over(cut, below);
    else run = cut;
  }
  const all = over(run, below);
  return { ...all, rgb: all.rgb.map((value) => value * all.alpha) };
}

function over(top: Colour, below: Colour): Colour {
  const rest = below.alpha * (1 - top.alpha);
  const alpha = top.alpha + rest;
  if (alpha === 0) return { ...NOTHING, kind: `${below.kind}|${top.kind}` };
  const rgb = top.rgb.map((value, i) => (value * top.alpha + (below.rgb[i] ?? 0) * rest) / alpha);
  return { rgb, alpha, kind: `${below.kind}|${top.kind}` };
}

/** The zone's own picture there; null beside the zone. */
function zoneAt(frame: Picture, expected: Expected, zone: VideoZone, x: number, y: number) {
  const { layout, playbackMode } = expected;
  const isWarped = zone.geometryMode !== 'transform';
  const [left, top] = [x * layout.width - zone.x, y * layout.height - zone.y];
  const isInside = left >= 0 && top >= 0 && left < zone.width && top < zone.height;
  const flat = isInside ? { u: left / zone.width, v: top / zone.height, kind: zone.id } : null;
  const place = isWarped ? unbend(zone, x, y) : flat;
  if (!place) return null;
  const isWall = playbackMode === 'video-wall';
  const box = isWall || isWarped ? layout : zone;
  const [u, v] = isWall
    ? [
        (zone.x + place.u * zone.width) / layout.width,
        (zone.y + place.v * zone.height) / layout.height,
      ]
    : [place.u, place.v];
  const fitMode = isWall ? 'fit' : zone.fitMode;
  const [across, down] = [box.width / frame.width, box.height / frame.height];
  const scale = fitMode === 'fill' ? Math.max(across, down) : Math.min(across, down);
  const [wide, high] = fitMode === 'stretch' ? [1, 1] : [scale / across, scale / down];
  const [s, t] = [(u - 0.5) / wide + 0.5, (v - 0.5) / high + 0.5];
  if (s < 0 || t < 0 || s >= 1 || t >= 1) return { rgb: [0, 0, 0], kind: `${place.kind} black` };
  return { rgb: sample(frame, s * frame.width - 0.5, t * frame.height - 0.5), kind: place.kind };
}

/** Which place of its picture a warped zone shows there: that of the last triangle that holds it. */
function unbend({ id, geometryMode, meshPoints }: VideoZone, x: number, y: number) {
  const size = { transform: 0, vertex: 2, mesh3: 3, mesh4: 4 }[geometryMode];
  const point = (row: number, column: number) => {
    const { x: px = 0, y: py = 0 } = meshPoints[row * size + column] ?? {};
    return { x: px, y: py, u: column / (size - 1), v: row / (size - 1) };
  };
  let found: { u: number; v: number; kind: string } | null = null;
  for (let cell = 0; cell < (size - 1) ** 2; cell += 1) {
    const [row, column] = [Math.floor(cell / (size - 1)), cell % (size - 1)];
    const [a, c] = [point(row, column), point(row + 1, column + 1)];
    for (const [half, b] of [point(row, column + 1), point(row + 1, column)].entries()) {
      const area = (b.y - c.y) * (a.x - c.x) + (c.x - b.x) * (a.y - c.y);
      const ofA = ((b.y - c.y) * (x - c.x) + (c.x - b.x) * (y - c.y)) / area;
      const ofB = ((c.y - a.y) * (x - c.x) + (a.x - c.x) * (y - c.y)) / area;
      const ofC = 1 - ofA - ofB;
      if (!(ofA >= 0 && ofB >= 0 && ofC >= 0)) continue;
      const mix = (of: 'u' | 'v') => ofA * a[of] + ofB * b[of] + ofC * c[of];
      found = { u: mix('u'), v: mix('v'), kind: `${id} ${cell} ${half}` };
    }
  }
  return found;
}

function sample({ width, height, data }: Picture, x: number, y: number): number[] {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  const [across, down] = [x - left, y - top];
  const at = (column: number, row: number, i: number) => {
    const [inX, inY] = [
      Math.min(width - 1, Math.max(0, column)),
      Math.min(height - 1, Math.max(0, row)),
    ];
    return data[3 * (inY * width + inX) + i] ?? 0;
  };
  return [0, 1, 2].map(
    (i) =>
      (at(left, top, i) * (1 - across) + at(left + 1, top, i) * across) * (1 - down) +
      (at(left, top + 1, i) * (1 - across) + at(left + 1, top + 1, i) * across) * down,
  );
}

function isIn(mask: VideoMask, x: number, y: number): boolean {
  // From the middle of its box, which then reaches from -1 to 1.
  const u = ((x - mask.x) / mask.width) * 2 - 1;
  const v = ((y - mask.y) / mask.height) * 2 - 1;
  if (mask.shape === 'ellipse') return u * u + v * v <= 1;
  if (mask.shape === 'diamond') return Math.abs(u) + Math.abs(v) <= 1;
  if (mask.shape === 'rectangle') return Math.abs(u) <= 1 && Math.abs(v) <= 1;
  const corners =
    mask.shape === 'polygon'
      ? mask.points.map((point) => [point.x * 2 - 1, point.y * 2 - 1] as const)
      : Array.from({ length: 10 }, (_, n) => {
          const radius = n % 2 === 0 ? 1 : 0.43;
          const angle = (n * Math.PI) / 5;
          return [Math.sin(angle) * radius, -Math.cos(angle) * radius] as const;
        });
  let winding = 0;
  for (const [i, [ax, ay]] of corners.entries()) {
    const [bx, by] = corners[(i + 1) % corners.length] ?? [0, 0];
    const side = (bx - ax) * (v - ay) - (u - ax) * (by - ay);
    if (ay <= v && by > v && side > 0) winding += 1;
    if (ay > v && by <= v && side < 0) winding -= 1;
  }
  return winding !== 0;
}
