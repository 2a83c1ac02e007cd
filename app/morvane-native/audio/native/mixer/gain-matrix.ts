import { MOST_OUTPUTS } from './rate';

/** How loud each side of a voice is on each output. Gains go to their targets on straight lines. */
export class GainMatrix {
  #left = new Float64Array(MOST_OUTPUTS);
  #right = new Float64Array(MOST_OUTPUTS);
  #leftTarget = new Float64Array(MOST_OUTPUTS);
  #rightTarget = new Float64Array(MOST_OUTPUTS);
  /** Frames until the targets are reached. */
  #rampLeft = 0;
  /** The outputs on which the voice is heard. */
  #heard: number[] = [];

  copy(): GainMatrix {
    const copy = new GainMatrix();
    copy.#left = this.#left.slice();
    copy.#right = this.#right.slice();
    copy.#leftTarget = this.#leftTarget.slice();
    copy.#rightTarget = this.#rightTarget.slice();
    copy.#rampLeft = this.#rampLeft;
    copy.#heard = [...this.#heard];
    return copy;
  }

  /** Missing gains are silence. */
  set(left: ArrayLike<number>, right: ArrayLike<number>, rampFrames: number): void {
    const heard: number[] = [];
    for (let output = 0; output < MOST_OUTPUTS; output += 1) {
      const before = this.#left[output] !== 0 || this.#right[output] !== 0;
      const next = [left[output] ?? 0, right[output] ?? 0] as const;
      [this.#leftTarget[output], this.#rightTarget[output]] = next;
      if (before || next[0] !== 0 || next[1] !== 0) heard.push(output);
    }
    this.#heard = heard;
    this.#rampLeft = rampFrames;
    if (rampFrames === 0) this.#arrive();
  }

  /** Adds both sides to the outputs. */
  mix(left: Float64Array, right: Float64Array, count: number, outputs: Float64Array[]): void {
    const ramp = Math.min(count, this.#rampLeft);
    if (ramp > 0) this.#mixRamp(left, right, ramp, outputs);
    if (ramp === count) return;
    for (const channel of this.#heard) {
      const output = outputs[channel];
      if (!output) continue;
      const l = this.#left[channel] as number;
      const r = this.#right[channel] as number;
      for (let i = ramp; i < count; i += 1) {
        output[i] = (output[i] as number) + ((left[i] as number) * l + (right[i] as number) * r);
      }
    }
  }

  #mixRamp(left: Float64Array, right: Float64Array, count: number, outputs: Float64Array[]): void {
    for (const channel of this.#heard) {
      let l = this.#left[channel] as number;
      let r = this.#right[channel] as number;
      const lStep = ((this.#leftTarget[channel] as number) - l) / this.#rampLeft;
      const rStep = ((this.#rightTarget[channel] as number) - r) / this.#rampLeft;
      const output = outputs[channel];
      for (let i = 0; output && i < count; i += 1) {
        output[i] =
          (output[i] as number) +
          ((left[i] as number) * (l + i * lStep) + (right[i] as number) * (r + i * rStep));
      }
      l += count * lStep;
      r += count * rStep;
      this.#left[channel] = l;
      this.#right[channel] = r;
    }
    this.#rampLeft -= count;
    if (this.#rampLeft === 0) this.#arrive();
  }

  #arrive(): void {
    this.#left.set(this.#leftTarget);
    this.#right.set(this.#rightTarget);
  }
}
