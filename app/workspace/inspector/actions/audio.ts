import { readTypedSeconds } from '../../../morvane-core/time-text';
import {
  type AudioAction,
  type Cue,
  getAudioAction,
  getCueFadeSettings,
  getDuckLevelDb,
  USUAL_DUCK_DB,
} from '../../show-model';
import { type Field, textField } from '../editing/field';

/** The rows for what an Audio or Video cue does to sound when it starts. */

type Rules = NonNullable<Cue['startRules']>;

const SOUND = ['Audio', 'Video'] as const;
const USUAL_TIME = 3;

/**
 * The time of an action. Each has one of its own, and one field shows that of the chosen action.
 */
function timeOf(cue: Cue, action: AudioAction): string {
  const { fadeIn, fadeOut } = getCueFadeSettings(cue, 0);
  const { duckTime = USUAL_TIME } = cue.startRules ?? {};
  const times = { 'fade-in': fadeIn, 'fade-out': fadeOut, 'duck-audio': duckTime, none: duckTime };
  return times[action].toFixed(1);
}

function timeRules(action: AudioAction, seconds: number): Rules {
  if (action === 'fade-in') return { fadeInTime: String(seconds) };
  if (action === 'fade-out') return { fadeOutTime: String(seconds) };
  return { duckTime: seconds };
}

const levelRules = (db: number): Rules => ({ duckLevelDb: db, duckAmountDb: String(db) });

export const audioActionFields: readonly Field[] = [
  textField({
    id: 'propAudioActionSource',
    types: SOUND,
    stored: 'leaving',
    show: ({ startRules }) => startRules?.audioActionSource || 'running-audio',
    enter: (cue, audioActionSource) => ({ startRules: { ...cue.startRules, audioActionSource } }),
  }),
  textField({
    id: 'propAudioActionType',
    types: SOUND,
    stored: 'leaving',
    show: getAudioAction,
    enter(cue, text) {
      const audioAction = text as AudioAction;
      const isDucking = audioAction === 'duck-audio';
      return {
        startRules: {
          ...cue.startRules,
          audioAction,
          audioActionSource: cue.startRules?.audioActionSource || 'running-audio',
          fadeInEnabled: audioAction === 'fade-in',
          fadeOutEnabled: audioAction === 'fade-out',
          duckAudioEnabled: isDucking,
          // The row shows this time as soon as the action is chosen, so it is stored at once.
          ...(audioAction !== 'none' &&
            timeRules(audioAction, Number(timeOf(cue, getAudioAction(cue))))),
          ...(isDucking && levelRules(getDuckLevelDb(cue))),
        },
      };
    },
  }),
  textField({
    id: 'propDuckLevelDb',
    types: SOUND,
    stored: 'typing',
    isUsed: (cue) => getAudioAction(cue) === 'duck-audio',
    show: (cue) => String(getDuckLevelDb(cue)),
    enter(cue, text) {
      const level = text.trim() === '' ? USUAL_DUCK_DB : Number(text);
      if (!Number.isFinite(level)) return undefined;
      return { startRules: { ...cue.startRules, ...levelRules(Math.min(0, level)) } };
    },
  }),
  textField({
    id: 'propDuckTime',
    types: SOUND,
    stored: 'typing',
    isUsed: (cue) => getAudioAction(cue) !== 'none',
    show: (cue) => timeOf(cue, getAudioAction(cue)),
    enter(cue, text) {
      const seconds = readTypedSeconds(text);
      if (seconds === undefined) return undefined;
      const rules = timeRules(getAudioAction(cue), seconds);
      return { startRules: { ...cue.startRules, ...rules } };
    },
  }),
];
