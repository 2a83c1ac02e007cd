import {
  formatTimecodeFrameNumber,
  getTimecodeCueRange,
  getTimecodeMaxFrame,
  normalizeTimecodeFrameRate,
  normalizeTimecodeSource,
  normalizeTimecodeValue,
  parseTimecodeToFrameNumber,
} from '../../../morvane-core/control/timecode';
import type { Needs } from '../../services';
import { type Cue, type CueFields, readNumberField } from '../../show-model';
import { type Field, textField } from '../editing/field';
import { getSendingProfileChoices } from '../fields/midi-profile-choices';
import type { Readout } from '../readout';

const TIMECODE = ['Timecode'] as const;

const sourceOf = ({ timecodeSource }: Cue) => normalizeTimecodeSource(timecodeSource);

/** Where a range ends at the latest: behind it labels begin anew, and the end would lie before the start. */
const MIDNIGHT = '24:00:00:00';

/** Changes the start. The end moves along, so that the range keeps its length as far as the day goes. */
function enterRangeStart(cue: Cue, text: string): CueFields | undefined {
  const rate = cue.timecodeFrameRate;
  const timecodeRangeFrom = normalizeTimecodeValue(text, rate, '');
  if (!timecodeRangeFrom) return undefined;
  const start = parseTimecodeToFrameNumber(timecodeRangeFrom, rate);
  const end = start + getTimecodeCueRange(cue).durationFrames;
  const isToday = end < parseTimecodeToFrameNumber(MIDNIGHT, rate);
  const timecodeRangeTo = isToday ? formatTimecodeFrameNumber(end, rate) : MIDNIGHT;
  return { timecodeRangeFrom, timecodeRangeTo };
}

/** Changes the end. An entry that doesn't lie after the start isn't taken. */
function enterRangeEnd(cue: Cue, text: string): CueFields | undefined {
  const rate = cue.timecodeFrameRate;
  const timecodeRangeTo = normalizeTimecodeValue(text, rate, '');
  const { from, fromFrame } = getTimecodeCueRange(cue);
  const isAfter = parseTimecodeToFrameNumber(timecodeRangeTo, rate) > fromFrame;
  return timecodeRangeTo && isAfter ? { timecodeRangeFrom: from, timecodeRangeTo } : undefined;
}

/** A label whose frame the new rate lacks gets the last one of its second. */
function enterFrameRate(cue: Cue, text: string): CueFields {
  const timecodeFrameRate = normalizeTimecodeFrameRate(text);
  const last = String(getTimecodeMaxFrame(timecodeFrameRate)).padStart(2, '0');
  const { from, to } = getTimecodeCueRange(cue);
  const held = (label: string) => (label.slice(-2) > last ? `${label.slice(0, -2)}${last}` : label);
  return { timecodeFrameRate, timecodeRangeFrom: held(from), timecodeRangeTo: held(to) };
}

export function createTimecodeFields(services: Needs<'settings'>): readonly Field[] {
  return [
    textField({
      id: 'propTimecodeActionSource',
      types: TIMECODE,
      stored: 'leaving',
      show: sourceOf,
      enter: (_cue, text) => ({ timecodeSource: normalizeTimecodeSource(text) }),
    }),
    textField({
      id: 'propTimecodeActionFrom',
      types: TIMECODE,
      stored: 'leaving',
      show: (cue) => getTimecodeCueRange(cue).from,
      enter: enterRangeStart,
    }),
    textField({
      id: 'propTimecodeActionTo',
      types: TIMECODE,
      stored: 'leaving',
      show: (cue) => getTimecodeCueRange(cue).to,
      enter: enterRangeEnd,
    }),
    textField({
      id: 'propTimecodeActionRate',
      types: TIMECODE,
      stored: 'leaving',
      show: ({ timecodeFrameRate }) => normalizeTimecodeFrameRate(timecodeFrameRate),
      enter: enterFrameRate,
    }),
    textField({
      id: 'propTimecodeActionMidiProfile',
      types: TIMECODE,
      stored: 'leaving',
      isUsed: (cue) => sourceOf(cue) === 'mtc',
      show: ({ timecodeMidiProfileId }) => timecodeMidiProfileId ?? '',
      enter: (_cue, timecodeMidiProfileId) => ({ timecodeMidiProfileId }),
      choices: (cue) => getSendingProfileChoices(services, cue?.timecodeMidiProfileId),
    }),
    textField({
      id: 'propTimecodeActionMixer',
      types: TIMECODE,
      stored: 'typing',
      isUsed: (cue) => sourceOf(cue) === 'ltc',
      show: ({ timecodeMixerOutput }) =>
        String(readNumberField('timecodeMixerOutput', timecodeMixerOutput)),
      enter: (_cue, text) => ({
        timecodeMixerOutput: Number(text.replace(/\D/g, '').slice(0, 3)),
      }),
    }),
  ];
}

export const timecodeMixerWarning: Readout = {
  id: 'timecodeActionMixerWarning',
  read: (cue) =>
    sourceOf(cue) === 'ltc' && !cue.timecodeMixerOutput
      ? { text: 'No mixer output assigned.', isGood: false }
      : { text: '' },
};
