import type { ParametricEq } from '../../../morvane-core/sound/processor-effects';
import {
  frequencyToX,
  gainToY,
  type Node,
  nodesOf,
  responseDb,
  type Size,
  xToFrequency,
} from './eq-graph';
import { type Bands, RTA_FLOOR_DBFS } from './spectrum';

/** Draws an EQ over the spectrum of what it does. */
export interface EqView {
  eq: ParametricEq;
  selectedBand: number;
  spectrum: Bands;
}

const LINES_HZ = [31.5, 63, 125, 250, 500, 1000, 2000, 4000, 8000, 16_000];
const LINES_DB = [-18, -12, -6, 0, 6, 12, 18];
const BAND_COLOURS = ['#ffb86b', '#8be9a8', '#6cb4ff', '#d6a2ff'];
const LEAST_SIZE: Size = { width: 320, height: 140 };
const NODE_RADIUS = 9;

/** Screen pixels become canvas pixels by this factor. */
export function scaleOf(canvas: HTMLCanvasElement): number {
  return canvas.clientWidth > 0 ? canvas.width / canvas.clientWidth : 1;
}

export function drawEq(canvas: HTMLCanvasElement, view: EqView): void {
  fitToScreen(canvas);
  const context = canvas.getContext('2d');
  if (!context) return;
  const scale = scaleOf(canvas);
  const style = getComputedStyle(canvas);
  const colour = (name: string) => style.getPropertyValue(`--${name}`);
  context.clearRect(0, 0, canvas.width, canvas.height);
  context.font = `${13 * scale}px ${style.fontFamily}`;

  drawBars(context, view.spectrum, scale, colour('surface-current'));
  drawGrid(context, scale, colour);
  drawCurve(context, view.eq, scale, colour('text'));
  for (const [node, { x, y }] of nodesOf(view.eq, canvas)) {
    const isSelected = node === view.selectedBand;
    const radius = (isSelected ? 1.3 : 1) * NODE_RADIUS * scale;
    context.beginPath();
    context.arc(x, y, radius, 0, 2 * Math.PI);
    context.fillStyle = node === 'hpf' ? colour('text-quiet') : (BAND_COLOURS[node] ?? '');
    context.fill();
    if (isSelected) {
      context.strokeStyle = '#ffffff';
      context.lineWidth = 2 * scale;
      context.stroke();
    }
    context.fillStyle = colour('surface-window');
    context.textAlign = 'center';
    context.textBaseline = 'middle';
    context.fillText(labelOf(node), x, y + scale);
    if (node !== 'hpf') continue;
    const half = 40 * scale;
    context.fillStyle = colour('text');
    const tagX = Math.min(canvas.width - half, Math.max(half, x));
    context.fillText(`HPF ${Math.round(view.eq.hpf.frequency)} Hz`, tagX, y - 20 * scale);
  }
}

const labelOf = (node: Node) => (node === 'hpf' ? 'H' : String(node + 1));

function fitToScreen(canvas: HTMLCanvasElement): void {
  const { clientWidth, clientHeight } = canvas;
  if (clientWidth === 0 || clientHeight === 0) return;
  // One ratio for both sides, or a low canvas is drawn out of shape and pressed beside its nodes.
  const ratio = Math.max(
    Math.min(2, Math.max(1, devicePixelRatio)),
    LEAST_SIZE.width / clientWidth,
    LEAST_SIZE.height / clientHeight,
  );
  const width = Math.round(clientWidth * ratio);
  const height = Math.round(clientHeight * ratio);
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
}

function drawGrid(
  context: CanvasRenderingContext2D,
  scale: number,
  colour: (name: string) => string,
): void {
  const { canvas } = context;
  context.lineWidth = scale;
  context.fillStyle = colour('text-quiet');
  context.textAlign = 'left';
  context.textBaseline = 'bottom';
  for (const frequency of LINES_HZ) {
    const x = frequencyToX(frequency, canvas);
    line(context, [x, 0], [x, canvas.height], colour('edge-panel'));
    const label = frequency < 1000 ? String(frequency) : `${frequency / 1000}k`;
    context.fillText(label, x + 3 * scale, canvas.height - scale);
  }
  context.textBaseline = 'middle';
  for (const db of LINES_DB) {
    const y = gainToY(db, canvas);
    line(context, [0, y], [canvas.width, y], colour(db === 0 ? 'edge-control' : 'edge-panel'));
    // In the lowest panel there is room for every other label.
    if (db % 12 !== 0 && canvas.height < 200 * scale) continue;
    context.fillText(db > 0 ? `+${db}` : String(db), 3 * scale, y);
  }
}

function drawCurve(
  context: CanvasRenderingContext2D,
  eq: ParametricEq,
  scale: number,
  colour: string,
): void {
  const { canvas } = context;
  context.beginPath();
  for (let x = 0; x <= canvas.width; x += 1) {
    context.lineTo(x, gainToY(responseDb(eq, xToFrequency(x, canvas)), canvas));
  }
  context.strokeStyle = colour;
  context.lineWidth = 2 * scale;
  context.stroke();
}

function drawBars(
  context: CanvasRenderingContext2D,
  bands: Bands,
  scale: number,
  colour: string,
): void {
  const { width, height } = context.canvas;
  const slot = width / bands.length;
  const bar = Math.max(2 * scale, Math.min(slot * 0.52, slot - 3 * scale));
  context.fillStyle = colour;
  for (const [at, dbfs] of bands.entries()) {
    const level = (1 - dbfs / RTA_FLOOR_DBFS) * height;
    if (level >= scale) context.fillRect((at + 0.5) * slot - bar / 2, height - level, bar, level);
  }
}

type Place = readonly [x: number, y: number];

function line(context: CanvasRenderingContext2D, from: Place, to: Place, colour: string): void {
  context.strokeStyle = colour;
  context.beginPath();
  context.moveTo(...from);
  context.lineTo(...to);
  context.stroke();
}
