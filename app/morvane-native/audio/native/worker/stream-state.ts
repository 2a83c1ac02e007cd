import { MOST_OUTPUTS } from '../mixer/rate';

/** What the worker writes of the running stream for the main thread to read at any time. */
export interface StreamState {
  /** The number of the last order that was answered; whoever waits for it is woken. */
  answered: Int32Array;
  numbers: Float64Array;
  peaks: Float64Array;
  rms: Float64Array;
}

/** The places in `numbers`. */
export const stream = {
  soundingVoices: 0,
  /** How far ahead of the device the mixer works, in frames. */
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
