import type { EqBand, ParametricEq } from '../../../morvane-core/sound/processor-effects';

/** Where things stand on the graph of an EQ, and what its curve is. Sizes are in pixels. */

export interface Size {
  width: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

/** What can be dragged: the high-pass filter, or a band by its index. */
export type Node = 'hpf' | number;

const LOWEST = 20;
/** 20 Hz to 20 kHz. */
const RANGE = 1000;
const MOST_DB = 18;
/** A share of the height, so that nodes at the highest and lowest gain can be seen. */
const DB_SHARE = 0.42;

export function frequencyToX(frequency: number, { width }: Size): number {
  return (Math.log(Math.max(LOWEST, frequency) / LOWEST) / Math.log(RANGE)) * width;
}

export function xToFrequency(x: number, { width }: Size): number {
  return LOWEST * RANGE ** (Math.min(width, Math.max(0, x)) / width);
}

export function gainToY(gainDb: number, { height }: Size): number {
  return height / 2 - (clampDb(gainDb) / MOST_DB) * DB_SHARE * height;
}

export function yToGain(y: number, { height }: Size): number {
  return clampDb(((height / 2 - y) / (DB_SHARE * height)) * MOST_DB);
}

/** The gain that the whole EQ has at a frequency, as it is drawn. */
export function responseDb({ bands, hpf }: ParametricEq, frequency: number): number {
  const gain = bands.reduce(
    (sum, band, at) => sum + (band.enabled ? bandDb(band, at === bands.length - 1, frequency) : 0),
    0,
  );
  if (!hpf.enabled) return gain;
  // 12 dB per octave.
  return gain + Math.max(-48, -10 * Math.log10(1 + (hpf.frequency / frequency) ** 4));
}

/** The last band is a shelf, the others are bells. */
function bandDb({ frequency: centre, gainDb, q }: EqBand, isShelf: boolean, frequency: number) {
  const octaves = Math.log2(frequency / centre);
  if (isShelf) return gainDb / (1 + Math.exp(-octaves * Math.max(1.2, 2 * q)));
  const width = Math.max(0.08, 1 / q);
  return gainDb * Math.exp(-(octaves ** 2) / (2 * width ** 2));
}

export function nodesOf({ bands, hpf }: ParametricEq, size: Size): Map<Node, Point> {
  const nodes = new Map<Node, Point>();
  if (hpf.enabled) nodes.set('hpf', { x: frequencyToX(hpf.frequency, size), y: gainToY(0, size) });
  for (const [at, { frequency, gainDb }] of bands.entries()) {
    nodes.set(at, { x: frequencyToX(frequency, size), y: gainToY(gainDb, size) });
  }
  return nodes;
}

/** The nearest node within reach; of two at the same distance the first. */
export function pickNode(
  eq: ParametricEq,
  size: Size,
  { x, y }: Point,
  reach: number,
): Node | null {
  let nearest: Node | null = null;
  let least = reach;
  for (const [node, at] of nodesOf(eq, size)) {
    const distance = Math.hypot(at.x - x, at.y - y);
    if (distance < least) [nearest, least] = [node, distance];
  }
  return nearest;
}

function clampDb(gainDb: number): number {
  return Math.min(MOST_DB, Math.max(-MOST_DB, gainDb));
}
