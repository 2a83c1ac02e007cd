import {
  clampCueSourceMixerDb,
  formatCueSourceMixerDb,
  readTypedDb,
} from '../../../morvane-core/sound/levels';
import { formatDuration, readTypedSeconds } from '../../../morvane-core/time-text';
import { type Field, textField } from '../editing/field';

const FADE = ['Fade'] as const;
const SILENCE = -100;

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
      const level = text === '' ? SILENCE : readTypedDb(text);
      return level === undefined ? undefined : { fadeGainDb: clampCueSourceMixerDb(level) };
    },
  }),
];
