import type { Recording } from '../support/sound-device';

const RATE = 48_000;

export const isSound = (sample: number) => sample !== 0;
export const isSilence = (sample: number) => sample === 0;

/** Returns what tells the milliseconds from an act until the device plays something like this. */
export function createStopwatch(recording: Recording) {
  /** By `performance.now()`. */
  function heard(isIt: (sample: number) => boolean): Promise<number> {
    return new Promise((resolve) => {
      const stopListening = recording.onSamples((samples) => {
        const first = samples.findIndex(isIt);
        if (first < 0) return;
        stopListening();
        resolve(performance.now() - ((samples.length - first) / 2 / RATE) * 1000);
      });
    });
  }

  return async (isIt: (sample: number) => boolean, act: () => unknown): Promise<number> => {
    const then = heard(isIt);
    const begin = performance.now();
    act();
    return (await then) - begin;
  };
}
