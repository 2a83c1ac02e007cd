import { withPlainDigits } from '../time-text';
import type { StartRules } from './start-rules';

/** Times of day as people type them, and as a cue that starts by the clock stores them. */

/** How a time is written: by 24 hours, or by 12 in one half of the day. */
export type ClockPeriod = NonNullable<StartRules['clockTriggerPeriod']>;

const AUTOMATION_CLOCK_PERIODS: readonly ClockPeriod[] = ['24h', 'am', 'pm'];

export function normalizeAutomationClockPeriod(period: unknown): ClockPeriod {
  const plain = String(period ?? '')
    .trim()
    .toLowerCase();
  return AUTOMATION_CLOCK_PERIODS.find((one) => one === plain) ?? '24h';
}

/** "9:5" is "09:05:00"; what can't be completed stays as it is typed. */
function completeAutomationClockInput(text: string): string {
  const typed = withPlainDigits(text).trim();
  const parts = typed.split(':').map((part) => part.trim());
  if (parts.length > 3 || !parts.every((part) => /^\d{1,2}$/.test(part))) return typed;
  return [...parts, '0', '0'].slice(0, 3).map(twoDigits).join(':');
}

/** The hour may be up to 99: what it can be depends on the period. */
function parseAutomationClockParts(
  text: string,
): { hour: number; minute: number; second: number } | undefined {
  const found = /^(\d\d):([0-5]\d):([0-5]\d)$/.exec(completeAutomationClockInput(text));
  if (!found) return undefined;
  const [, hour, minute, second] = found;
  return { hour: Number(hour), minute: Number(minute), second: Number(second) };
}

/** The time as it is stored; nothing when the period has no such time. */
export function automationClockTo24Hour(
  text: string,
  period: ClockPeriod = '24h',
): string | undefined {
  const parts = parseAutomationClockParts(text);
  if (!parts) return undefined;
  const { hour, minute, second } = parts;
  const [least, most] = period === '24h' ? [0, 23] : [1, 12];
  if (hour < least || hour > most) return undefined;
  const ofDay = period === '24h' ? hour : (hour % 12) + (period === 'pm' ? 12 : 0);
  return [ofDay, minute, second].map(twoDigits).join(':');
}

/** The stored time as it is shown; empty when it is none. */
export function automationClockFrom24Hour(time: string, period: ClockPeriod = '24h'): string {
  const stored = automationClockTo24Hour(time);
  if (!stored || period === '24h') return stored ?? '';
  const hour = Number(stored.slice(0, 2)) % 12 || 12;
  return twoDigits(hour) + stored.slice(2);
}

/** The stored time with the hour that it has in this half of the day. */
export function moveClockIntoPeriod(time: string, period: ClockPeriod): string | undefined {
  return automationClockTo24Hour(automationClockFrom24Hour(time, period), period);
}

/** The period to show a stored time in. Older shows may name the wrong half of the day. */
export function getShownClockPeriod(time: string, period: unknown): ClockPeriod {
  const stored = normalizeAutomationClockPeriod(period);
  const hour = parseAutomationClockParts(time)?.hour;
  if (stored === '24h' || hour === undefined) return stored;
  return hour < 12 ? 'am' : 'pm';
}

function twoDigits(part: string | number): string {
  return String(part).padStart(2, '0');
}
