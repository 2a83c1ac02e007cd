import type { VoiceTelemetry } from '../../../bridge/requests/voices';

/** How a sound's spectrum becomes the bars behind the EQ: 48 bands from 20 Hz to 20 kHz, in dBFS. */

const RTA_DISPLAY_BINS = 48;
export const RTA_FLOOR_DBFS = -90;
const RTA_ATTACK = 0.68;
const RTA_RELEASE = 0.16;

export type Bands = readonly number[];

export const SILENT_BANDS: Bands = Array.from({ length: RTA_DISPLAY_BINS }, () => RTA_FLOOR_DBFS);

/** What the page's own analyser tells: a level in dB for each step of the frequency. */
export function bandsOfAnalyser(levels: Float32Array, sampleRate: number): Bands {
  const step = sampleRate / (2 * levels.length);
  return sumUp([...levels].map((db, bin) => ({ db, frequency: bin * step })));
}

/** What a native engine tells of a voice. Older ones send levels from 0 to 1. */
export function bandsOfTelemetry({
  bins,
  binFrequencies,
  rtaFormat,
}: Pick<VoiceTelemetry, 'bins' | 'binFrequencies' | 'rtaFormat'>): Bands {
  const isDbfs =
    rtaFormat?.startsWith('dbfs-48-') || bins.some((bin) => bin < -0.001 || bin > 1.001);
  if (isDbfs) {
    return SILENT_BANDS.map((silent, at) => {
      const bin = bins[at] ?? silent;
      return Number.isFinite(bin) ? bin : silent;
    });
  }
  const frequencies = binFrequencies?.length === bins.length ? binFrequencies : null;
  return sumUp(
    bins.map((bin, at) => ({
      db: Math.min(1, Math.max(0, bin)) * 78 + RTA_FLOOR_DBFS,
      frequency: frequencies?.[at] ?? 20 * 1000 ** ((at + 0.5) / bins.length),
    })),
  );
}

/** Bars rise fast and fall slowly. */
export function smoothBands(shown: Bands, now: Bands): Bands {
  return shown.map((from, at) => {
    const to = Math.min(0, Math.max(RTA_FLOOR_DBFS, now[at] ?? RTA_FLOOR_DBFS));
    return from + (to - from) * (to > from ? RTA_ATTACK : RTA_RELEASE);
  });
}

/** Adds up the power that falls into each band. */
function sumUp(levels: readonly { db: number; frequency: number }[]): Bands {
  const powers = new Float64Array(RTA_DISPLAY_BINS);
  for (const { db, frequency } of levels) {
    if (!Number.isFinite(db) || !(frequency >= 20 && frequency <= 20_000)) continue;
    const band = Math.floor((Math.log(frequency / 20) / Math.log(1000)) * RTA_DISPLAY_BINS);
    const at = Math.min(RTA_DISPLAY_BINS - 1, band);
    powers[at] = (powers[at] ?? 0) + 10 ** (db / 10);
  }
  return Array.from(powers, (power) => (power > 0 ? 10 * Math.log10(power) : RTA_FLOOR_DBFS));
}
