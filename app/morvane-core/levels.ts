/** A cue's source level as it is written anywhere, from -100 (silence) to +10 dB. */
export function clampCueSourceMixerDb(value: unknown, fallback = 0): number {
  const text = String(value ?? '')
    .replace('−', '-')
    .replace('∞', '-100');
  const db = Number.parseFloat(text.replace('--', '-'));
  return Math.min(10, Math.max(-100, Number.isNaN(db) ? fallback : db));
}
