import { textOf } from '../settings/stored-values';
import { withPlainDigits } from '../time-text';

/**
 * Levels in dB, read however they are written: "-6", "−6 dB", "-∞". Mixer levels are silent at -60,
 * source levels go on to -100. Whoever reads a stored level does it through this file.
 */

export function normalizeDbValue(value: unknown, fallback = -6): number {
  return clamp(readDb(value, -60) ?? fallback, -60, 10);
}

export function formatDbValue(value: unknown): string {
  const db = normalizeDbValue(value, -60);
  return db === -60 ? '-∞' : oneDecimal(db);
}

export function dbToLinear(db: unknown): number {
  const level = normalizeDbValue(db, 0);
  return level === -60 ? 0 : 10 ** (level / 20);
}

/** Nothing in the mixer is made louder than this. */
export const MAX_LINEAR_GAIN = dbToLinear(10);

export function clampSharedMixerLinearGain(value: unknown, fallback = 1): number {
  const gain = typeof value === 'number' && Number.isFinite(value) ? value : fallback;
  return clamp(gain, 0, MAX_LINEAR_GAIN);
}

export function clampCueSourceMixerDb(value: unknown, fallback = 0): number {
  return clamp(readDb(value, -100) ?? fallback, -100, 10);
}

export function formatCueSourceMixerDb(value: unknown): string {
  const db = clampCueSourceMixerDb(value);
  return db === -100 ? '−∞' : oneDecimal(db);
}

export function clampMasterDb(value: unknown): number {
  return clamp(readDb(value, -60) ?? 0, -60, 6);
}

export function formatMasterDb(value: unknown): string {
  const db = clampMasterDb(value);
  return db <= -59.95 ? '-∞' : `${oneDecimal(db)} dB`;
}

/** Undefined for what is no level. */
export function readDb(value: unknown, silence = -100): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined;
  const text = textOf(value).replaceAll('−', '-');
  if (text.includes('∞')) return silence;
  const number = text.match(/-?(\d+(\.\d*)?|\.\d+)/);
  return number ? Number(number[0]) : undefined;
}

/** The same of what somebody types, where "−∞-6" would silence a cue that was to be heard. */
export function readTypedDb(text: string): number | undefined {
  const level = withPlainDigits(text).replaceAll('−', '-').replace(/db/i, '').trim();
  if (/^-?(∞|inf(inity)?)$/i.test(level)) return -100;
  return /^[+-]?(\d+\.?\d*|\.\d+)$/.test(level) ? Number(level) : undefined;
}

function oneDecimal(db: number): string {
  return db.toFixed(1).replace(/^-0\.0$/, '0.0');
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}
