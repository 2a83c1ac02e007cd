import type { VoiceEq } from '../../../../bridge/requests/voices';
import { SAMPLE_RATE } from './rate';

/** The coefficients of a filter of second order, each divided by a0. */
export interface Coefficients {
  b0: number;
  b1: number;
  b2: number;
  a1: number;
  a2: number;
}

/** As Web Audio's peaking filter has it, or null when the band changes nothing. */
export function peakingCoefficients({
  enabled = false,
  frequency = 1000,
  gainDb = 0,
  q = 1,
}: Partial<VoiceEq>): Coefficients | null {
  const audible = frequency > 0 && frequency < SAMPLE_RATE / 2;
  if (!enabled || !audible || !Number.isFinite(gainDb) || gainDb === 0) return null;

  const a = 10 ** (gainDb / 40);
  if (!(q > 0)) return { b0: a * a, b1: 0, b2: 0, a1: 0, a2: 0 };
  const w = (2 * Math.PI * frequency) / SAMPLE_RATE;
  const alpha = Math.sin(w) / (2 * q);
  const cos = -2 * Math.cos(w);
  const a0 = 1 + alpha / a;
  return {
    b0: (1 + alpha * a) / a0,
    b1: cos / a0,
    b2: (1 - alpha * a) / a0,
    a1: cos / a0,
    a2: (1 - alpha / a) / a0,
  };
}

/**
 * The last two samples of the left side that came in and that went out, then those of the right. They
 * ring on in what follows.
 */
export type Ringing = readonly number[];
export const NOTHING_RINGS: Ringing = [0, 0, 0, 0, 0, 0, 0, 0];

/** Filters in place, and answers what rings on. Both sides at once take hardly longer than one. */
export function equalise(
  left: Float32Array,
  right: Float32Array,
  count: number,
  { b0, b1, b2, a1, a2 }: Coefficients,
  ringing: Ringing,
): Ringing {
  let lx1 = ringing[0] as number;
  let lx2 = ringing[1] as number;
  let ly1 = ringing[2] as number;
  let ly2 = ringing[3] as number;
  let rx1 = ringing[4] as number;
  let rx2 = ringing[5] as number;
  let ry1 = ringing[6] as number;
  let ry2 = ringing[7] as number;
  for (let i = 0; i < count; i += 1) {
    const lx = left[i] as number;
    const rx = right[i] as number;
    const ly = b0 * lx + b1 * lx1 + b2 * lx2 - a2 * ly2 - a1 * ly1;
    const ry = b0 * rx + b1 * rx1 + b2 * rx2 - a2 * ry2 - a1 * ry1;
    lx2 = lx1;
    lx1 = lx;
    ly2 = ly1;
    ly1 = ly;
    rx2 = rx1;
    rx1 = rx;
    ry2 = ry1;
    ry1 = ry;
    left[i] = ly;
    right[i] = ry;
  }
  return [lx1, lx2, fadedOut(ly1), fadedOut(ly2), rx1, rx2, fadedOut(ry1), fadedOut(ry2)];
}

/** Sound that has died away would go on as numbers so small that they are slow to compute. */
const fadedOut = (sample: number) => (Math.abs(sample) < 1e-30 ? 0 : sample);
