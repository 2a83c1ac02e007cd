import type { Recording } from '../support/sound-device';

const RATE = 48_000;

export const isSound = (sample: number) => sample !== 0;
export const isSilence = (sample: number) => sample === 0;

/** Whether this sample is waited for. The outputs take turns: one of the second has an odd place. */
type Listener = (sample: number, place: number) => boolean;

/** Returns what tells the milliseconds from an act until the device plays something like this. */
export function createStopwatch(recording: Recording) {
  /** By `performance.now()`. */
  function heard(isIt: Listener): Promise<number> {
    return new Promise((resolve) => {
      const stopListening = recording.onSamples((samples) => {
        const first = samples.findIndex(isIt);
        if (first < 0) return;
        stopListening();
        resolve(performance.now() - ((samples.length - first) / 2 / RATE) * 1000);
      });
    });
  }

  return async (isIt: Listener, act: () => unknown): Promise<number> => {
    const then = heard(isIt);
    const begin = performance.now();
    await act();
    return (await then) - begin;
  };
}
