import type { Size } from '../../morvane-core/video/box';
import type { Context2D } from './mask-shapes';

/** The picture by which a projector is set straight, focused and levelled. */

const FONTS = 'Inter, Segoe UI, Arial, sans-serif';
const LEFT_BARS = [
  'rgba(255, 255, 255, 0.78)',
  'rgba(45, 140, 255, 0.62)',
  'rgba(255, 255, 255, 0.48)',
  'rgba(45, 140, 255, 0.34)',
];
const GREYS = [
  'rgba(255, 255, 255, 0.90)',
  'rgba(190, 190, 190, 0.80)',
  'rgba(120, 120, 120, 0.80)',
  'rgba(55, 55, 55, 0.90)',
  '#050505',
];
const COLOURS = ['#ffffff', '#ffef38', '#28e5ff', '#38df4d', '#f03cff', '#ef3340'];

/** Draws the picture in this size. `named` is the size that is written on it. */
export function drawTavolenPattern(context: Context2D, { width, height }: Size, named: Size): void {
  context.save();
  drawBackground(context, width, height);
  drawLines(context, width, height);
  drawTexts(context, width, height, named);
  drawBars(context, width, height);
  context.restore();
}

function drawBackground(context: Context2D, w: number, h: number): void {
  const [x, y] = [w * 0.5, h * 0.48];
  const shade = context.createRadialGradient(x, y, 0, x, y, Math.max(w, h) * 0.72);
  shade.addColorStop(0, '#101923');
  shade.addColorStop(1, '#070b11');
  context.fillStyle = shade;
  context.fillRect(0, 0, w, h);

  const [columns, rows] = [16, 9];
  for (let row = 0; row < rows; row += 1) {
    for (let column = 0; column < columns; column += 1) {
      const isEven = (column + row) % 2 === 0;
      context.fillStyle = isEven ? 'rgba(45, 140, 255, 0.18)' : 'rgba(255, 255, 255, 0.055)';
      context.fillRect((column * w) / columns, (row * h) / rows, w / columns, h / rows);
    }
  }
}

type Line = readonly (readonly [x: number, y: number])[];

function drawLines(context: Context2D, w: number, h: number): void {
  const stroke = (colour: string, width: number, lines: readonly Line[]) => {
    context.strokeStyle = colour;
    context.lineWidth = width;
    context.beginPath();
    for (const [start, ...rest] of lines) {
      if (start) context.moveTo(...start);
      for (const point of rest) context.lineTo(...point);
    }
    context.stroke();
  };
  const vertical = (x: number): Line => [
    [x, 0],
    [x, h],
  ];
  const horizontal = (y: number): Line => [
    [0, y],
    [w, y],
  ];

  stroke('rgba(255, 255, 255, 0.10)', 1, [
    ...Array.from({ length: 33 }, (_, i) => vertical((i * w) / 32)),
    ...Array.from({ length: 19 }, (_, j) => horizontal((j * h) / 18)),
  ]);
  stroke('rgba(75, 170, 255, 0.46)', Math.max(1, w / 1200), [vertical(w / 2), horizontal(h / 2)]);

  /** The line, given for the top left corner, in all four corners. */
  const inCorners = (line: Line): Line[] =>
    [false, true].flatMap((right) =>
      [false, true].map((bottom) =>
        line.map(([x, y]) => [right ? w - x : x, bottom ? h - y : y] as const),
      ),
    );
  stroke(
    'rgba(255, 255, 255, 0.52)',
    Math.max(1, w / 900),
    inCorners([
      [0.1 * w, 0.13 * h],
      [0.38 * w, 0.39 * h],
    ]),
  );
  const small = Math.min(w, h);
  const [inset, arm] = [0.035 * small, 0.07 * small];
  stroke(
    'rgba(255, 255, 255, 0.70)',
    Math.max(1, w / 800),
    inCorners([
      [inset + arm, inset],
      [inset, inset],
      [inset, inset + arm],
    ]),
  );

  context.strokeStyle = 'rgba(255, 255, 255, 0.86)';
  context.lineWidth = Math.max(2, w / 700);
  context.beginPath();
  context.arc(w / 2, h / 2, 0.026 * small, 0, 2 * Math.PI);
  context.stroke();
}

function drawTexts(context: Context2D, w: number, h: number, named: Size): void {
  const small = Math.min(w, h);
  context.textBaseline = 'middle';
  context.textAlign = 'left';

  const size = Math.max(24, 0.078 * small);
  context.font = `800 ${size}px ${FONTS}`;
  const [first, second] = ['Tav', 'olen'] as const;
  const firstWidth = context.measureText(first).width;
  const x = w / 2 - (firstWidth + context.measureText(second).width) / 2;
  const y = h / 2 - 0.09 * small;
  const blue = context.createLinearGradient(x, y - size / 2, x + firstWidth, y + size / 2);
  blue.addColorStop(0, '#147dff');
  blue.addColorStop(1, '#7cc7ff');
  context.shadowColor = 'rgba(0, 0, 0, 0.55)';
  context.shadowBlur = 8;
  context.fillStyle = blue;
  context.fillText(first, x, y);
  context.fillStyle = '#ffffff';
  context.fillText(second, x + firstWidth, y);
  context.shadowColor = 'transparent';

  context.textAlign = 'center';
  context.font = `700 ${Math.max(14, 0.048 * small)}px ${FONTS}`;
  context.fillStyle = '#eef6ff';
  const text = `${Math.round(named.width)} × ${Math.round(named.height)}`;
  context.fillText(text, w / 2, h / 2 + 0.105 * small);
}

function drawBars(context: Context2D, w: number, h: number): void {
  context.lineWidth = Math.max(2, w / 700);
  const bar = (x: number, y: number, width: number, height: number, fill: string, line: string) => {
    context.beginPath();
    context.roundRect(x, y, width, height, 4);
    context.fillStyle = fill;
    context.fill();
    context.strokeStyle = line;
    context.stroke();
  };

  const width = Math.max(14, 0.022 * w);
  const column = (x: number, fills: readonly string[]) => {
    const height = (0.6 * h - 4 * (fills.length - 1)) / fills.length;
    for (const [i, fill] of fills.entries()) {
      bar(x, 0.2 * h + i * (height + 4), width, height, fill, 'rgba(255, 255, 255, 0.22)');
    }
  };
  column(0.026 * w, LEFT_BARS);
  column(w - 0.026 * w - width, GREYS);

  const across = (0.74 * w - 5 * (COLOURS.length - 1)) / COLOURS.length;
  const height = Math.max(14, 0.035 * h);
  for (const [i, fill] of COLOURS.entries()) {
    bar(0.13 * w + i * (across + 5), 0.92 * h, across, height, fill, 'rgba(255, 255, 255, 0.25)');
  }
}
