import type { WaveformScan } from './analyses';
import type { AudioAnalysis } from './analysis';
import { getColumns } from './columns';
import { paintColumns, paintLine } from './outline';

export interface Part {
  fromSeconds: number;
  toSeconds: number;
  /** A line over the waveform: how far down it runs in each of so many columns. */
  topsOf(count: number): Float32Array | null;
}

/** What stands in a waveform's place until it is there. */
export function getWaveformStatus(scan: WaveformScan): string {
  if (scan.state === 'failed') return `Native waveform unavailable: ${scan.error}`;
  return 'Loading waveform from Native Media Engine…';
}

const LINE_PX = 2;

/** What was drawn last on each canvas: an equal picture isn't drawn again. */
const drawn = new WeakMap<HTMLCanvasElement, string>();
const numbers = new WeakMap<AudioAnalysis, number>();
let lastNumber = 0;

/** One column for each pixel of the screen. Filled outlines take seconds where nothing speeds them up. */
export function drawWaveform(
  canvas: HTMLCanvasElement,
  sound: AudioAnalysis | null,
  { fromSeconds, toSeconds, topsOf }: Part,
): void {
  const { devicePixelRatio } = window;
  const width = Math.round(canvas.clientWidth * devicePixelRatio);
  const height = Math.round(canvas.clientHeight * devicePixelRatio);
  if (width === 0 || height === 0) return;
  const tops = topsOf(width);
  const signature = [width, height, numberOf(sound), fromSeconds, toSeconds, tops?.join()].join(
    '|',
  );
  if (drawn.get(canvas) === signature) return;
  drawn.set(canvas, signature);

  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (!context) return;
  const image = context.createImageData(width, height);
  const picture = { pixels: new Uint32Array(image.data.buffer), width, height };
  const { color, caretColor } = getComputedStyle(canvas);
  if (sound) {
    paintColumns(picture, getColumns(sound, fromSeconds, toSeconds, width), toInk(color));
  }
  if (tops) paintLine(picture, tops, toInk(caretColor), Math.round(LINE_PX * devicePixelRatio));
  context.putImageData(image, 0, 0);
}

function numberOf(sound: AudioAnalysis | null): number {
  if (!sound) return 0;
  const known = numbers.get(sound);
  if (known) return known;
  lastNumber += 1;
  numbers.set(sound, lastNumber);
  return lastNumber;
}

/** "rgb(1, 2, 3)" as the bytes of a pixel. */
function toInk(color: string): number {
  const [red = 255, green = 255, blue = 255] = (color.match(/\d+/g) ?? []).map(Number);
  return new Uint32Array(Uint8Array.of(red, green, blue, 255).buffer)[0] ?? 0;
}
