import { MOST_OUTPUTS } from './rate';

/** How loud each side of a voice is on each output. Gains go to their targets on straight lines. */
export class GainMatrix {
  /** The left side's gains, then the right side's. */
  #gains = new Float64Array(2 * MOST_OUTPUTS);
  #targets = new Float64Array(2 * MOST_OUTPUTS);
  /** Frames until the targets are reached. */
  #left = 0;
  /** The places of the matrix that are heard. */
  #heard: number[] = [];

  copy(): GainMatrix {
    const copy = new GainMatrix();
    copy.#gains = this.#gains.slice();
    copy.#targets = this.#targets.slice();
    copy.#left = this.#left;
    copy.#heard = [...this.#heard];
    return copy;
  }

  /** Missing gains are silence. */
  set(left: ArrayLike<number>, right: ArrayLike<number>, rampFrames: number): void {
    for (let output = 0; output < MOST_OUTPUTS; output += 1) {
      this.#targets[output] = left[output] ?? 0;
      this.#targets[MOST_OUTPUTS + output] = right[output] ?? 0;
    }
    this.#left = rampFrames;
    if (rampFrames === 0) this.#gains.set(this.#targets);
    this.#heard = [];
    for (let place = 0; place < this.#gains.length; place += 1) {
      if (this.#gains[place] !== 0 || this.#targets[place] !== 0) this.#heard.push(place);
    }
  }

  /** Adds both sides to the outputs. */
  mix(left: Float64Array, right: Float64Array, count: number, outputs: Float64Array[]): void {
    const ramp = Math.min(count, this.#left);
    for (const place of this.#heard) {
      const output = outputs[place % MOST_OUTPUTS];
      const side = place < MOST_OUTPUTS ? left : right;
      const target = this.#targets[place] as number;
      let i = 0;
      if (ramp > 0) {
        let gain = this.#gains[place] as number;
        const step = (target - gain) / this.#left;
        if (output) {
          for (; i < ramp; i += 1) {
            output[i] = (output[i] as number) + (side[i] as number) * gain;
            gain += step;
          }
        } else {
          gain += step * ramp;
        }
        this.#gains[place] = ramp === this.#left ? target : gain;
      }
      if (output) addTo(output, side, i, count, target);
    }
    this.#left -= ramp;
  }
}

function addTo(output: Float64Array, side: Float64Array, from: number, to: number, gain: number) {
  if (gain === 0) return;
  for (let i = from; i < to; i += 1) {
    output[i] = (output[i] as number) + (side[i] as number) * gain;
  }
}
