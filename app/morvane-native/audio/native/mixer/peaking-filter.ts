import type { VoiceEq } from '../../../../bridge/requests/voices';
import { SAMPLE_RATE } from './rate';

/** Those of the difference equation, each divided by a0. */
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

/** One channel of a voice's equaliser. */
export class PeakingFilter {
  #x1 = 0;
  #x2 = 0;
  #y1 = 0;
  #y2 = 0;

  copy(): PeakingFilter {
    const copy = new PeakingFilter();
    copy.#x1 = this.#x1;
    copy.#x2 = this.#x2;
    copy.#y1 = this.#y1;
    copy.#y2 = this.#y2;
    return copy;
  }

  /** Filters in place. */
  run(samples: Float64Array, count: number, { b0, b1, b2, a1, a2 }: Coefficients): void {
    let x1 = this.#x1;
    let x2 = this.#x2;
    let y1 = this.#y1;
    let y2 = this.#y2;
    for (let i = 0; i < count; i += 1) {
      const x = samples[i] as number;
      const y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
      x2 = x1;
      x1 = x;
      y2 = y1;
      y1 = y;
      samples[i] = y;
    }
    this.#x1 = x1;
    this.#x2 = x2;
    // What has died away must not go on as numbers so small that they are slow to compute.
    this.#y1 = Math.abs(y1) < 1e-30 ? 0 : y1;
    this.#y2 = Math.abs(y2) < 1e-30 ? 0 : y2;
  }
}
