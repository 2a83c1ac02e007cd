import type { Cue } from '../../../show-model';
import { type Field, textField } from '../field';

/** What an Audio or Video cue does to sound when it starts: one thing at most. */

type Rules = NonNullable<Cue['startRules']>;
type Action = NonNullable<Rules['audioAction']>;

const SOUND = ['Audio', 'Video'];
const USUAL_LEVEL = -12;
const USUAL_TIME = '3';

function actionOf({ startRules = {} }: Cue): Action {
  const { audioAction, duckAudioEnabled, fadeInEnabled, fadeOutEnabled } = startRules;
  if (audioAction) return audioAction;
  if (duckAudioEnabled) return 'duck-audio';
  if (fadeInEnabled) return 'fade-in';
  return fadeOutEnabled ? 'fade-out' : 'none';
}

function levelOf({ startRules }: Cue): number {
  const level = Number(startRules?.duckLevelDb ?? startRules?.duckAmountDb ?? USUAL_LEVEL);
  return Number.isFinite(level) ? Math.min(0, level) : USUAL_LEVEL;
}

/** Each action has a time of its own, and all show in one field. */
function timeOf({ startRules = {} }: Cue, action: Action): string {
  const { fadeInTime, fadeOutTime, duckTime } = startRules;
  const time = {
    'fade-in': fadeInTime,
    'fade-out': fadeOutTime,
    'duck-audio': duckTime,
    none: duckTime,
  };
  const seconds = Number(time[action] ?? USUAL_TIME);
  return (Number.isFinite(seconds) ? seconds : 0).toFixed(1);
}

function timeRules(action: Action, seconds: number): Rules {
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
    show: actionOf,
    enter(cue, text) {
      const audioAction = text as Action;
      const isDucking = audioAction === 'duck-audio';
      return {
        startRules: {
          ...cue.startRules,
          audioAction,
          audioActionSource: cue.startRules?.audioActionSource || 'running-audio',
          fadeInEnabled: audioAction === 'fade-in',
          fadeOutEnabled: audioAction === 'fade-out',
          duckAudioEnabled: isDucking,
          // The row shows this time, so the action has it.
          ...(audioAction !== 'none' && timeRules(audioAction, Number(timeOf(cue, actionOf(cue))))),
          ...(isDucking && levelRules(levelOf(cue))),
        },
      };
    },
  }),
  textField({
    id: 'propDuckLevelDb',
    types: SOUND,
    stored: 'typing',
    isUsed: (cue) => actionOf(cue) === 'duck-audio',
    show: (cue) => String(levelOf(cue)),
    enter(cue, text) {
      const level = text.trim() === '' ? USUAL_LEVEL : Number(text);
      if (!Number.isFinite(level)) return undefined;
      return { startRules: { ...cue.startRules, ...levelRules(Math.min(0, level)) } };
    },
  }),
  textField({
    id: 'propDuckTime',
    types: SOUND,
    stored: 'typing',
    isUsed: (cue) => actionOf(cue) !== 'none',
    show: (cue) => timeOf(cue, actionOf(cue)),
    enter(cue, text) {
      const seconds = Number(text);
      if (!Number.isFinite(seconds)) return undefined;
      const rules = timeRules(actionOf(cue), Math.max(0, seconds));
      return { startRules: { ...cue.startRules, ...rules } };
    },
  }),
];
