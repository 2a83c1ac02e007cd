import { clampCueSourceMixerDb, formatCueSourceMixerDb } from '../../../morvane-core/sound/levels';
import { formatDuration, readTypedSeconds, withPlainDigits } from '../../../morvane-core/time-text';
import { type Field, textField } from '../editing/field';

const FADE = ['Fade'] as const;
const SILENCE = -100;

/** A level as it is typed. Nothing and "-∞" mean silence, and what is no level means nothing. */
function parseFadeGainDbFromInspector(text: string): number | undefined {
  const level = withPlainDigits(text).replaceAll('−', '-').replace(/db/i, '').trim();
  if (/^(-?(∞|inf(inity)?))?$/i.test(level)) return SILENCE;
  return /^[+-]?(\d+\.?\d*|\.\d+)$/.test(level) ? clampCueSourceMixerDb(Number(level)) : undefined;
}

export const fadeFields: readonly Field[] = [
  textField({
    id: 'propControlFadeTime',
    types: FADE,
    several: true,
    stored: 'leaving',
    show: ({ fadeGainTime = 3 }) => fadeGainTime.toFixed(1),
    enter(_cue, text) {
      const fadeGainTime = readTypedSeconds(text);
      if (fadeGainTime === undefined) return undefined;
      return {
        fadeGainTime,
        durationSeconds: fadeGainTime,
        duration: formatDuration(fadeGainTime),
      };
    },
  }),
  textField({
    id: 'propControlFadeDb',
    types: FADE,
    several: true,
    stored: 'leaving',
    show: ({ fadeGainDb = SILENCE }) => formatCueSourceMixerDb(fadeGainDb),
    enter(_cue, text) {
      const fadeGainDb = parseFadeGainDbFromInspector(text);
      return fadeGainDb === undefined ? undefined : { fadeGainDb };
    },
  }),
];
