import type { Cue } from './cue';

/**
 * The fields of MIDI and Timecode cues that hold a whole number, each with its least, its greatest
 * and its usual value.
 */
const NUMBER_FIELDS = {
  midiChannel: [1, 16, 1],
  midiNote: [0, 127, 60],
  /** A note with a velocity of 0 would end the note instead. */
  midiVelocity: [1, 127, 100],
  midiController: [0, 127, 0],
  midiValue: [0, 127, 127],
  midiProgram: [0, 127, 0],
  timecodeMixerOutput: [0, 999, 0],
} as const;

export type NumberField = keyof typeof NUMBER_FIELDS;

/** The number that a file or the operator means; the usual one for what is none. */
export function readNumberField(field: NumberField, value: unknown): number {
  const [least, greatest, usual] = NUMBER_FIELDS[field];
  const number =
    typeof value === 'number' || typeof value === 'string' ? Number(value) : Number.NaN;
  if (!Number.isFinite(number) || value === '') return usual;
  return Math.min(greatest, Math.max(least, Math.round(number)));
}

/** What a MIDI cue sends, whatever kind of message; the usual numbers where the cue has none. */
export function readMidiNumbers(cue: Partial<Pick<Cue, NumberField>>) {
  return {
    midiChannel: readNumberField('midiChannel', cue.midiChannel),
    midiNote: readNumberField('midiNote', cue.midiNote),
    midiVelocity: readNumberField('midiVelocity', cue.midiVelocity),
    midiController: readNumberField('midiController', cue.midiController),
    midiValue: readNumberField('midiValue', cue.midiValue),
    midiProgram: readNumberField('midiProgram', cue.midiProgram),
  };
}
