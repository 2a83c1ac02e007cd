import type { AnyRecord } from '../../bridge/request';

/**
 * Reads a stored value as what it has to be, whatever somebody wrote into the file. Nothing here
 * throws.
 */

export function recordOf(value: unknown): AnyRecord {
  return isRecord(value) ? value : {};
}

export function isRecord(value: unknown): value is AnyRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function listOf(value: unknown, longest: number): unknown[] {
  return Array.isArray(value) ? value.slice(0, longest) : [];
}

export function textOf(value: unknown, fallback = '', longest = Number.POSITIVE_INFINITY): string {
  const text = value && typeof value !== 'object' ? String(value) : fallback;
  return text.slice(0, longest);
}

/** A number within these bounds; the fallback for what is no number. */
export function numberOf(value: unknown, fallback: number, least: number, most = Infinity): number {
  const isMissing = typeof value === 'string' ? value.trim() === '' : typeof value !== 'number';
  const number = isMissing ? Number.NaN : Number(value);
  return Math.min(most, Math.max(least, Number.isFinite(number) ? number : fallback));
}

/** As `numberOf`, for sizes, ports and the like, where 0 means that nothing was chosen. */
export function sizeOf(value: unknown, fallback: number, least: number, most = Infinity): number {
  return numberOf(numberOf(value, 0, -Infinity) || fallback, fallback, least, most);
}

export function choiceOf<const Choice extends string | number>(
  value: unknown,
  choices: readonly Choice[],
  fallback: NoInfer<Choice>,
): Choice {
  return choices.find((choice) => String(choice) === textOf(value)) ?? fallback;
}
