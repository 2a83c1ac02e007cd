import type { Mixer } from '../mixer/mixer';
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

/** Writes down what the main thread may want to know of the block that was just mixed. */
export function writeBlock(
  state: StreamState,
  mixer: Pick<Mixer, 'sounding' | 'meters'>,
  sink: Pick<Sink, 'lead' | 'gaps'> | undefined,
  channels: number,
): void {
  state.numbers[inNumbers.soundingVoices] = mixer.sounding;
  state.numbers[inNumbers.lead] = sink?.lead ?? 0;
  state.numbers[inNumbers.gaps] = sink?.gaps ?? 0;
  state.numbers[inNumbers.blocks] = (state.numbers[inNumbers.blocks] ?? 0) + 1;
  let peak = 0;
  for (let channel = 0; channel < channels; channel += 1) {
    const meter = mixer.meters[channel];
    state.peaks[channel] = meter?.peak ?? 0;
    state.rms[channel] = meter?.rms ?? 0;
    peak = Math.max(peak, meter?.peak ?? 0);
  }
  if (peak > 0) {
    state.numbers[inNumbers.blocksWithSound] = (state.numbers[inNumbers.blocksWithSound] ?? 0) + 1;
  }
}
