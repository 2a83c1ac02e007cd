/** How far a peak reaches from the middle line, for a drawing of this height. */
function reachOf(peak: number, height: number): number {
  const loudness = Math.min(1, Math.max(0, peak || 0));
  return loudness === 0 ? 0 : Math.max(0.5, loudness ** 0.95 * 0.43 * height);
}

export interface Picture {
  /** One number for each pixel, row by row. */
  pixels: Uint32Array;
  width: number;
  height: number;
}

/** Fills each column of the picture around its middle line, as high as the sound is loud there. */
export function paintColumns(
  { pixels, width, height }: Picture,
  columns: Float32Array,
  ink: number,
) {
  const middle = height / 2;
  for (let x = 0; x < width; x += 1) {
    const reach = reachOf(columns[x] as number, height);
    const bottom = Math.round(middle + reach);
    for (let y = Math.round(middle - reach); y < bottom; y += 1) pixels[y * width + x] = ink;
  }
}

/** Draws a line through the heights of the columns, from 0 at the top to 1 at the bottom. */
export function paintLine(
  { pixels, width, height }: Picture,
  tops: Float32Array,
  ink: number,
  thickness: number,
) {
  const rowOf = (x: number) =>
    Math.min(height - thickness, Math.round((tops[x] as number) * height - thickness / 2));
  for (let x = 0; x < width; x += 1) {
    const [now, before] = [Math.max(0, rowOf(x)), Math.max(0, rowOf(Math.max(0, x - 1)))];
    const bottom = Math.max(now, before) + thickness;
    for (let y = Math.min(now, before); y < bottom; y += 1) pixels[y * width + x] = ink;
  }
}
