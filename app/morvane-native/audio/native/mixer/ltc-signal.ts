import { type TimecodeRate, timecodeOfFrame } from '../../../../morvane-core/control/timecode';
import { SAMPLE_RATE } from './rate';

const BITS = 80;
/** How long the signal takes from one level to the other, in samples; readers expect 40 µs. */
const RISE = 2;
/**
 * So much of that time has passed at an edge. Edges lie on hundredths or eightieths of a sample, so with
 * this no sample is 0: readers would count it to one half wave or to the next.
 */
const RISEN = 1 / 3;

export interface LtcSettings extends TimecodeRate {
  /** Counted from 0. */
  output: number;
  amplitude: number;
  startFrame: number;
  /** Two numbers that others may read: the present frame, and the number of the last seek done. */
  report: Float64Array;
}

/** All that is known of the signal at one sample. It is copied whole. */
interface SignalState {
  paused: boolean;
  frame: number;
  /** Where in the frame the next sample lies. */
  sample: number;
  level: number;
  /** Where in the frame the level changes, in samples, and the first change that is still to come. */
  edges: readonly number[];
  next: number;
  /** The number of the last seek done. */
  seek: number;
}

/** Linear timecode as sound: a zero is half a wave, a one is a whole wave. */
export class LtcSignal {
  private constructor(
    readonly settings: LtcSettings,
    readonly state: SignalState,
  ) {}

  static of(settings: LtcSettings): LtcSignal {
    const atRest = { paused: false, level: 1, seek: 0 };
    return new LtcSignal(settings, { ...atRest, ...beginningOf(settings.startFrame, settings) });
  }

  copy(): LtcSignal {
    return new LtcSignal(this.settings, { ...this.state });
  }

  seek(frame: number, number: number): void {
    Object.assign(this.state, beginningOf(frame, this.settings), { seek: number });
  }

  play(count: number, outputs: Float64Array[]): void {
    const { settings, state } = this;
    const output = outputs[settings.output];
    if (state.paused) return;
    const frameLength = SAMPLE_RATE / settings.actualFps;
    for (let i = 0; i < count; i += 1) {
      if (state.sample >= frameLength) {
        const sample = state.sample - frameLength;
        Object.assign(state, beginningOf(state.frame + 1, settings), { sample });
      }
      // The level on its way between two edges, so that these lie where they belong.
      const edge = state.edges[state.next] ?? Number.POSITIVE_INFINITY;
      let value = state.level;
      if (state.sample >= edge) {
        const way = Math.min(1, (state.sample - edge + RISEN) / RISE);
        value = state.level * (1 - 2 * way);
        if (way === 1) {
          state.level = -state.level;
          state.next += 1;
        }
      }
      if (output) output[i] = (output[i] as number) + value * settings.amplitude;
      state.sample += 1;
    }
  }

  /** Tells others where the signal stands. */
  tell(): void {
    const { report } = this.settings;
    report[0] = this.state.frame;
    report[1] = this.state.seek;
  }
}

function beginningOf(frame: number, rate: TimecodeRate) {
  const bitLength = SAMPLE_RATE / rate.actualFps / BITS;
  const edges = ltcBits(frame, rate).flatMap((bit, i) =>
    bit ? [i * bitLength, (i + 0.5) * bitLength] : [i * bitLength],
  );
  return { frame, sample: 0, edges, next: 0 };
}

/** The 80 bits of a frame, in the order in which they are sent. */
function ltcBits(frame: number, rate: TimecodeRate): boolean[] {
  const { hours, minutes, seconds, frames } = timecodeOfFrame(frame, rate);
  const bits: boolean[] = new Array(BITS).fill(false);
  const write = (from: number, length: number, value: number) => {
    for (let i = 0; i < length; i += 1) bits[from + i] = ((value >> i) & 1) === 1;
  };
  const digits: [value: number, ones: number, tens: number, tensLength: number][] = [
    [frames, 0, 8, 2],
    [seconds, 16, 24, 3],
    [minutes, 32, 40, 3],
    [hours, 48, 56, 2],
  ];
  for (const [value, ones, tens, tensLength] of digits) {
    write(ones, 4, value % 10);
    write(tens, tensLength, Math.floor(value / 10));
  }
  bits[10] = rate.dropFrame;
  write(64, 16, 0b1011_1111_1111_1100);
  // An even number of zeros makes each frame begin with the same level.
  const parity = rate.nominalFps === 25 ? 59 : 27;
  bits[parity] = bits.filter((bit) => !bit).length % 2 === 1;
  return bits;
}
