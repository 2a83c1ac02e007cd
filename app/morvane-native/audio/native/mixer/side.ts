/** One side of a block of sound, where it lies: every `stride`th sample from `first` on. */
export interface Side {
  samples: Float32Array;
  first: number;
  stride: number;
}

export type Sides = readonly [left: Side, right: Side];

/** Adds the frames from `from` up to `to`, at a gain that changes by `step` from each to the next. */
export function addSide(
  { samples, first, stride }: Side,
  output: Float64Array,
  from: number,
  to: number,
  gain: number,
  step: number,
): void {
  let i = from;
  let at = first + from * stride;
  let now = gain;
  // Nearly all of the mixer's time goes here, and a turn of the loop costs as much as a frame.
  for (; i + 4 <= to; i += 4, at += 4 * stride, now += 4 * step) {
    const a = (samples[at] as number) * now;
    const b = (samples[at + stride] as number) * (now + step);
    const c = (samples[at + 2 * stride] as number) * (now + 2 * step);
    const d = (samples[at + 3 * stride] as number) * (now + 3 * step);
    output[i] = (output[i] as number) + a;
    output[i + 1] = (output[i + 1] as number) + b;
    output[i + 2] = (output[i + 2] as number) + c;
    output[i + 3] = (output[i + 3] as number) + d;
  }
  for (; i < to; i += 1, at += stride, now += step) {
    output[i] = (output[i] as number) + (samples[at] as number) * now;
  }
}
