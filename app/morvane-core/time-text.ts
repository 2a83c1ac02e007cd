/** Lengths and positions as people read and type them. */

/**
 * Seconds of "90", "2.5", "1:30" or "1:02:03", each part of any size; 0 for what can't be read.
 * "-1:00" is negative: whoever can't use a negative time has to check.
 */
export function parseDurationToSeconds(value: unknown): number {
  // Each edit reads thousands of texts. Most are this one, and none is split into a list.
  if (value === '00:00') return 0;
  const text = String(value ?? '').trim();
  let seconds = 0;
  let from = 0;
  for (let parts = 1; parts <= 3; parts += 1) {
    const colon = text.indexOf(':', from);
    if (colon < 0) {
      const last = finite(text.slice(from));
      return parts === 1 ? Math.max(0, last) : seconds * 60 + last;
    }
    seconds = seconds * 60 + finite(text.slice(from, colon));
    from = colon + 1;
  }
  return 0;
}

/** Seconds of what somebody typed; an emptied field means 0, and what is no time means nothing. */
export function readTypedSeconds(text: string): number | undefined {
  const typed = withPlainDigits(text);
  if (typed === '') return 0;
  const parts = typed.split(':');
  const isTime = parts.length <= 3 && parts.every((part) => /^\s*\d*\.?\d*\s*$/.test(part));
  return isTime && /\d/.test(typed) ? parseDurationToSeconds(typed) : undefined;
}

/** The text with the digits of a Latin keyboard, where an Arabic or a Japanese one has others. */
export function withPlainDigits(text: string): string {
  return text
    .normalize('NFKC')
    .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16))
    .replace('٫', '.');
}

/** "02:05", and "01:00:05" from one hour on. */
export function formatDuration(seconds: number): string {
  return clock(Math.round(atLeast0(seconds)));
}

/** "02:05.250". */
export function formatDurationPrecise(seconds: number): string {
  const milliseconds = Math.round(atLeast0(seconds) * 1000);
  return `${clock(Math.floor(milliseconds / 1000))}.${String(milliseconds % 1000).padStart(3, '0')}`;
}

/** What was typed as a Delay In or Delay Out, as it is stored. */
export function normalizeDelayDurationInput(text: unknown, fallbackSeconds: number): string {
  return formatDuration(readTypedSeconds(String(text ?? '')) ?? fallbackSeconds);
}

function clock(wholeSeconds: number): string {
  const hours = Math.floor(wholeSeconds / 3600);
  const minutes = Math.floor(wholeSeconds / 60) % 60;
  const parts = [minutes, wholeSeconds % 60];
  if (hours > 0) parts.unshift(hours);
  return parts.map((part) => String(part).padStart(2, '0')).join(':');
}

function atLeast0(seconds: number): number {
  return Number.isFinite(seconds) ? Math.max(0, seconds) : 0;
}

function finite(text: string): number {
  const number = Number(text);
  return Number.isFinite(number) ? number : 0;
}
