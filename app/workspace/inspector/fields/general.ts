import {
  formatDuration,
  formatDurationPrecise,
  normalizeDelayDurationInput,
  parseDurationToSeconds,
  readTypedSeconds,
  withPlainDigits,
} from '../../../morvane-core/time-text';
import type { Needs } from '../../services';
import {
  CONTROL_TYPES,
  type Cue,
  type CueFields,
  getCueTypeRecord,
  getDurationDisplay,
  getDurationSeconds,
  getRowColor,
  getTargetNumber,
  isMediaCue,
  MEDIA_SOURCE_TYPES,
  withNumber,
  withTarget,
} from '../../show-model';
import { boxField, type Field, textField } from '../editing/field';

/** Whether the cue's length follows from something else, so that nobody can enter it. */
function isLengthGiven(cue: Cue): boolean {
  const isFileMeasured = isMediaCue(cue) && (cue.mvmedia?.durationSeconds ?? 0) > 0;
  return isFileMeasured || !getCueTypeRecord(cue).takesLength;
}

export const sourceField = textField({
  id: 'propFile',
  types: MEDIA_SOURCE_TYPES,
  stored: 'leaving',
  show: (cue) => cue.file ?? '',
  enter: (_cue, file) => ({ file: file.trim() }),
});

export const createTargetField = (services: Needs<'playback'>) =>
  textField({
    id: 'propActionCueId',
    types: CONTROL_TYPES,
    stored: 'typing',
    show: (cue) => showTarget(services, cue),
    enter: (cue, text) => withTarget(cue, readTarget(services, cue, text)),
  });

/** Older versions could leave the label "Note" in this field. */
function showTarget({ playback }: Needs<'playback'>, cue: Cue): string {
  const target = getTargetNumber(cue);
  return target === 'Note' && playback.resolveActionTarget(cue).status !== 'ok' ? '' : target;
}

/** The target that was entered. "۲" is cue 2, unless a cue is called just so. */
function readTarget({ playback }: Needs<'playback'>, cue: Cue, text: string): string {
  const typed = { ...cue, actionCueId: text };
  const isCalledSo = playback.resolveActionTarget(typed).status !== 'not_found';
  const target = showTarget({ playback }, typed);
  return isCalledSo ? target : withPlainDigits(target);
}

export const generalFields: readonly Field[] = [
  textField({
    id: 'propNumber',
    types: 'all',
    // On its way to 16 the cue would be 1, like another one, and take along what acts on that.
    stored: 'leaving',
    show: ({ number }) => number,
    enter: withNumber,
  }),
  textField({
    id: 'propName',
    types: 'all',
    stored: 'typing',
    show: ({ name }) => name,
    enter: (_cue, name) => ({ name }),
  }),
  textField({
    id: 'propNotes',
    types: 'all',
    stored: 'typing',
    show: ({ notes }) => notes,
    enter: (_cue, notes) => ({ notes }),
  }),
  textField({
    id: 'propDuration',
    types: 'all',
    stored: 'typing',
    isLocked: isLengthGiven,
    show: getDurationDisplay,
    enter: enterDuration,
  }),
  delayField('propPreWait', 'preWait'),
  delayField('propPostWait', 'postWait'),
  textField({
    id: 'propContinue',
    types: 'played',
    several: true,
    stored: 'leaving',
    show: ({ autoFollow }) => (autoFollow ? 'Follow' : 'Do not follow'),
    enter: (_cue, text) => ({ autoFollow: text === 'Follow' }),
  }),
  boxField({
    id: 'propArmed',
    types: 'all',
    several: true,
    show: ({ armed }) => armed,
    enter: (_cue, armed) => ({ armed }),
  }),
  colorField('propColor'),
];

/** The cue's colour once more, in the status bar: there it can also be reached in Show mode. */
export const statusColorField = colorField('statusColorPicker');

function colorField(id: IdInHtml): Field {
  return textField({
    id,
    types: 'all',
    several: true,
    stored: 'typing',
    show: ({ color }) => getRowColor(color).toLowerCase(),
    enter: (_cue, color) => ({ color }),
  });
}

function delayField(id: IdInHtml, name: 'preWait' | 'postWait'): Field {
  return textField({
    id,
    types: 'played',
    several: true,
    stored: 'typing',
    show: (cue) => normalizeDelayDurationInput(cue[name], 0),
    enter(_cue, text) {
      const seconds = readTypedSeconds(text);
      return seconds === undefined ? undefined : { [name]: formatDuration(seconds) };
    },
  });
}

function enterDuration(cue: Cue, text: string): CueFields | undefined {
  const seconds = readTypedSeconds(text);
  if (seconds === undefined) return undefined;
  const hasMedia = cue.file || cue.fileBlob || getDurationSeconds(cue) > 0;
  if (seconds === 0 && isMediaCue(cue) && hasMedia) return {};
  // A Hold cue waits for as long as its duration text says. Its seconds are only shown.
  const duration = Number.isInteger(seconds)
    ? formatDuration(seconds)
    : formatDurationPrecise(seconds);
  return { duration, durationSeconds: parseDurationToSeconds(duration) };
}
