import { framesOf } from './rate';

/** How loud some frames were, on each output or side. */
interface Loudness {
  readonly frames: number;
  readonly peaks: readonly number[];
  readonly energies: readonly number[];
  /** So many of them, the last ones, are silent on all outputs. */
  readonly silentEnd: number;
}

/**
 * What was heard last, the newest frames at the end. It is replaced and never changed, so that the
 * mixer can come back to it.
 */
export type LastHeard = readonly Loudness[];

const SHOWN = framesOf(50);

/** Answers what was heard last once these frames are heard, too. */
export function hear(
  last: LastHeard,
  count: number,
  outputs: readonly (Float32Array | Float64Array)[],
): LastHeard {
  const peaks: number[] = [];
  const energies: number[] = [];
  for (const samples of outputs) {
    let peak = 0;
    let energy = 0;
    for (let i = 0; i < count; i += 1) {
      const sample = samples[i] as number;
      const size = sample < 0 ? -sample : sample;
      if (size > peak) peak = size;
      energy += sample * sample;
    }
    peaks.push(peak);
    energies.push(energy);
  }
  const silentEnd = Math.min(count, ...outputs.map((samples) => silentEndOf(samples, count)));
  const next = [...last, { frames: count, peaks, energies, silentEnd }];
  while (framesIn(next) - (next[0]?.frames ?? 0) >= SHOWN) next.shift();
  return next;
}

export const peakOf = (last: LastHeard, output: number) =>
  last.reduce((peak, { peaks }) => Math.max(peak, peaks[output] ?? 0), 0);

export function rmsOf(last: LastHeard, output: number): number {
  const energy = last.reduce((sum, { energies }) => sum + (energies[output] ?? 0), 0);
  return Math.sqrt(energy / Math.max(SHOWN, framesIn(last)));
}

/** How many frames have been silent by now, as far as that is remembered. */
export function silenceOf(last: LastHeard): number {
  const sound = last.findLastIndex(({ frames, silentEnd }) => silentEnd < frames);
  return framesIn(last.slice(sound + 1)) + (last[sound]?.silentEnd ?? 0);
}

function silentEndOf(samples: Float32Array | Float64Array, count: number): number {
  let sound = count;
  while (sound > 0 && samples[sound - 1] === 0) sound -= 1;
  return count - sound;
}

const framesIn = (heard: LastHeard) => heard.reduce((sum, { frames }) => sum + frames, 0);
