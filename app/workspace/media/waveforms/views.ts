import type { WaveformScan } from '..';
import type { AudioAnalysis } from './analysis';
import { getColumns } from './columns';
import { type Picture, paintColumns, paintLine } from './outline';

/** What stands in a waveform's place until it is there. */
export function getWaveformStatus(scan: WaveformScan): string {
  if (scan.state === 'failed') return `Native waveform unavailable: ${scan.error}`;
  return 'Loading waveform from Native Media Engine…';
}

const LINE_PX = 2;

/** What was drawn last on each canvas: an equal picture isn't drawn again. */
const drawn = new WeakMap<HTMLCanvasElement, readonly unknown[]>();

/** Draws the sound between two seconds of its file over the whole canvas. */
export function drawWaveform(
  canvas: HTMLCanvasElement,
  sound: AudioAnalysis | null,
  fromSeconds: number,
  toSeconds: number,
): void {
  paint(canvas, [sound, fromSeconds, toSeconds], (picture, ink) => {
    if (sound) paintColumns(picture, getColumns(sound, fromSeconds, toSeconds, picture.width), ink);
  });
}

/**
 * Draws a line. `topsOf` says how far down it runs in each column. It isn't asked again while
 * `facts` are the same.
 */
export function drawLine(
  canvas: HTMLCanvasElement,
  facts: readonly unknown[],
  topsOf: (count: number) => Float32Array | null,
): void {
  paint(canvas, facts, (picture, ink) => {
    const tops = topsOf(picture.width);
    if (tops) paintLine(picture, tops, ink, Math.round(LINE_PX * window.devicePixelRatio));
  });
}

/**
 * One column for each pixel of the screen, in the canvas's own colour. Filled outlines take seconds
 * where nothing speeds them up.
 */
function paint(
  canvas: HTMLCanvasElement,
  facts: readonly unknown[],
  fill: (picture: Picture, ink: number) => void,
): void {
  const { devicePixelRatio } = window;
  const width = Math.round(canvas.clientWidth * devicePixelRatio);
  const height = Math.round(canvas.clientHeight * devicePixelRatio);
  if (width === 0 || height === 0) return;
  const now = [width, height, ...facts];
  const before = drawn.get(canvas);
  if (before?.length === now.length && now.every((fact, i) => Object.is(fact, before[i]))) return;
  drawn.set(canvas, now);

  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  const context = canvas.getContext('2d');
  if (!context) return;
  const image = context.createImageData(width, height);
  const pixels = new Uint32Array(image.data.buffer);
  fill({ pixels, width, height }, toInk(getComputedStyle(canvas).color));
  context.putImageData(image, 0, 0);
}

/** "rgb(1, 2, 3)" as the bytes of a pixel. */
function toInk(color: string): number {
  const [red = 255, green = 255, blue = 255] = (color.match(/\d+/g) ?? []).map(Number);
  return new Uint32Array(Uint8Array.of(red, green, blue, 255).buffer)[0] ?? 0;
}
