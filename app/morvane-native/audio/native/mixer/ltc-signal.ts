import { type TimecodeRate, timecodeOfFrame } from '../../../../morvane-core/control/timecode';
import { SAMPLE_RATE } from './rate';

const BITS = 80;
/** How long the signal takes from one level to the other, in samples; readers expect 40 µs. */
const RISE = 2;

export interface LtcSettings extends TimecodeRate {
  /** Counted from 0. */
  output: number;
  amplitude: number;
  startFrame: number;
  /** Two numbers that others may read: the present frame, and the number of the last seek done. */
  report: Float64Array;
}

/** Linear timecode as sound: a zero is half a wave, a one is a whole wave. */
export class LtcSignal {
  paused = false;
  #frame: number;
  /** Where in the frame the next sample lies. */
  #sample = 0;
  #level = 1;
  /** Where in the frame the level changes, in samples, and the first change that is still to come. */
  #edges: number[];
  #next = 0;

  constructor(readonly settings: LtcSettings) {
    this.#frame = settings.startFrame;
    this.#edges = this.#edgesOfFrame();
    settings.report[0] = this.#frame;
  }

  seek(frame: number, number: number): void {
    this.#frame = frame;
    this.#sample = 0;
    this.#begin();
    this.settings.report[1] = number;
  }

  play(count: number, outputs: Float64Array[]): void {
    const output = outputs[this.settings.output];
    if (this.paused) return;
    const frameLength = SAMPLE_RATE / this.settings.actualFps;
    for (let i = 0; i < count; i += 1) {
      if (this.#sample >= frameLength) {
        this.#sample -= frameLength;
        this.#frame += 1;
        this.#begin();
      }
      // The level on its way between two edges, so that these lie where they belong.
      const edge = this.#edges[this.#next] ?? Number.POSITIVE_INFINITY;
      let value = this.#level;
      if (this.#sample >= edge) {
        const way = Math.min(1, (this.#sample - edge + 1) / RISE);
        value = this.#level * (1 - 2 * way);
        if (way === 1) {
          this.#level = -this.#level;
          this.#next += 1;
        }
      }
      if (output) output[i] = (output[i] as number) + value * this.settings.amplitude;
      this.#sample += 1;
    }
  }

  #begin(): void {
    this.settings.report[0] = this.#frame;
    this.#edges = this.#edgesOfFrame();
    this.#next = 0;
  }

  #edgesOfFrame(): number[] {
    const bitLength = SAMPLE_RATE / this.settings.actualFps / BITS;
    return ltcBits(this.#frame, this.settings).flatMap((bit, i) =>
      bit ? [i * bitLength, (i + 0.5) * bitLength] : [i * bitLength],
    );
  }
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
