import { SAMPLE_RATE } from '../mixer/rate';

const BANDS = 48;
const LOWEST = 20;
const HIGHEST = 20_000;
const SILENCE_DB = -120;
/** How much wider than one line a tone becomes through the Hann window. */
const TONE_WIDTH = 1.5;

const edge = (band: number) => LOWEST * (HIGHEST / LOWEST) ** (band / BANDS);

/** The middle of each band. */
export const bandFrequencies = Array.from({ length: BANDS }, (_, band) => edge(band + 0.5));

/** The level of each band in dBFS, both sides together; a full tone on both sides has 0. */
export function spectrumOf(left: Float32Array, right: Float32Array): number[] {
  const powers = linePowers(left);
  for (const [line, power] of linePowers(right).entries()) {
    powers[line] = ((powers[line] ?? 0) + power) / 2;
  }
  const lineWidth = SAMPLE_RATE / left.length;
  return bandFrequencies.map((middle, band) => {
    const from = Math.ceil(edge(band) / lineWidth);
    const to = Math.ceil(edge(band + 1) / lineWidth);
    const lines = powers.subarray(from, to);
    // The lowest bands are narrower than a line.
    const power = lines.length
      ? lines.reduce((sum, line) => sum + line, 0) / TONE_WIDTH
      : (powers[Math.round(middle / lineWidth)] ?? 0);
    return Math.max(SILENCE_DB, 10 * Math.log10(power || 1e-12));
  });
}

/** The power of each line of the spectrum, 1 for a full tone. */
function linePowers(samples: Float32Array): Float64Array {
  const { length } = samples;
  const re = Float64Array.from(
    samples,
    (sample, i) => sample * (0.5 - 0.5 * Math.cos((2 * Math.PI * i) / length)),
  );
  const im = new Float64Array(length);
  transform(re, im);
  // Half of the tone lies above the middle, and the window takes half of it.
  const scale = 4 / length;
  return re.subarray(0, length / 2).map((x, i) => (x * scale) ** 2 + ((im[i] ?? 0) * scale) ** 2);
}

/** The Fourier transform in place; the length is a power of two. */
function transform(re: Float64Array, im: Float64Array): void {
  const { length } = re;
  for (let i = 1, j = 0; i < length; i += 1) {
    let bit = length >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) [re[i], re[j]] = [re[j] as number, re[i] as number];
  }
  for (let size = 2; size <= length; size *= 2) {
    const half = size / 2;
    for (let k = 0; k < half; k += 1) {
      const cos = Math.cos((-2 * Math.PI * k) / size);
      const sin = Math.sin((-2 * Math.PI * k) / size);
      for (let a = k; a < length; a += size) {
        const b = a + half;
        const x = (re[b] as number) * cos - (im[b] as number) * sin;
        const y = (re[b] as number) * sin + (im[b] as number) * cos;
        re[b] = (re[a] as number) - x;
        im[b] = (im[a] as number) - y;
        re[a] = (re[a] as number) + x;
        im[a] = (im[a] as number) + y;
      }
    }
  }
}
