import { peakOf, rmsOf } from '../mixer/loudness';
import type { MixerState } from '../mixer/mixer';
import { MOST_OUTPUTS } from '../mixer/rate';
import type { Sink } from '../sinks/output-devices';

/** What the worker writes of the running stream for the main thread to read at any time. */
export interface StreamState {
  /** The number of the last order that was answered; whoever waits for it is woken. */
  answered: Int32Array;
  numbers: Float64Array;
  peaks: Float64Array;
  rms: Float64Array;
}

/** Where each number stands in the state's `numbers`. */
export const inNumbers = {
  soundingVoices: 0,
  /** How long before it is heard sound is settled, in frames. */
  lead: 1,
  /** How often sound came too late for the device. */
  gaps: 2,
  blocks: 3,
  blocksWithSound: 4,
} as const;

const NUMBERS = 8;

export const newStreamState = () => new SharedArrayBuffer(8 * (1 + NUMBERS + 2 * MOST_OUTPUTS));

export function viewStreamState(memory: SharedArrayBuffer): StreamState {
  return {
    answered: new Int32Array(memory, 0, 1),
    numbers: new Float64Array(memory, 8, NUMBERS),
    peaks: new Float64Array(memory, 8 * (1 + NUMBERS), MOST_OUTPUTS),
    rms: new Float64Array(memory, 8 * (1 + NUMBERS + MOST_OUTPUTS), MOST_OUTPUTS),
  };
}

/** Writes down what the main thread may want to know of the sound. */
export function tellStream(
  state: StreamState,
  { sounding, heard }: Pick<MixerState, 'sounding' | 'heard'>,
  sink: Pick<Sink, 'lead' | 'gaps'> | undefined,
): void {
  const { numbers, peaks, rms } = state;
  numbers[inNumbers.soundingVoices] = sounding;
  numbers[inNumbers.lead] = sink?.lead ?? 0;
  numbers[inNumbers.gaps] = sink?.gaps ?? 0;
  numbers[inNumbers.blocks] = (numbers[inNumbers.blocks] ?? 0) + 1;
  const outputs = heard.at(-1)?.peaks.length ?? 0;
  for (let output = 0; output < peaks.length; output += 1) {
    peaks[output] = output < outputs ? peakOf(heard, output) : 0;
    rms[output] = output < outputs ? rmsOf(heard, output) : 0;
  }
  if (peaks.some((peak) => peak > 0)) {
    numbers[inNumbers.blocksWithSound] = (numbers[inNumbers.blocksWithSound] ?? 0) + 1;
  }
}
