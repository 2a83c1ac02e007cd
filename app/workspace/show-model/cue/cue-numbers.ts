/** What the whole numbers of MIDI and Timecode cues can be: the least, the most and the usual one. */
const NUMBERS = {
  midiChannel: [1, 16, 1],
  midiNote: [0, 127, 60],
  /** A note with a velocity of 0 would end the note instead. */
  midiVelocity: [1, 127, 100],
  midiController: [0, 127, 0],
  midiValue: [0, 127, 127],
  midiProgram: [0, 127, 0],
  timecodeMixerOutput: [0, 999, 0],
} as const;

export type CueNumber = keyof typeof NUMBERS;

/** The number that a file or the operator means; the usual one for what is none. */
export function readCueNumber(field: CueNumber, value: unknown): number {
  const [least, most, usual] = NUMBERS[field];
  const number =
    typeof value === 'number' || typeof value === 'string' ? Number(value) : Number.NaN;
  if (!Number.isFinite(number) || value === '') return usual;
  return Math.min(most, Math.max(least, Math.round(number)));
}
