import type { Recording } from '../support/sound-device';

const RATE = 48_000;
/** Some two seconds of the recording. */
const PIECES = 500;

export const isSound = (sample: number) => sample !== 0;
export const isSilence = (sample: number) => sample === 0;

/** Whether this sample is waited for. The outputs take turns: one of the second has an odd place. */
type Listener = (sample: number, place: number) => boolean;

/** Returns what tells the milliseconds from an act until the device plays something like this. */
export function createStopwatch(recording: Recording) {
  let recorded = 0;
  /** For the latest pieces: how much later they came than their place in the recording says. */
  let delays: number[] = [];
  recording.onSamples((samples) => {
    recorded += samples.length;
    delays = [...delays, performance.now() - millisecondsOf(recorded)].slice(-PIECES);
  });

  /** By `performance.now()`. */
  function heard(isIt: Listener): Promise<number> {
    return new Promise((resolve) => {
      const stopListening = recording.onSamples((samples) => {
        const first = samples.findIndex(isIt);
        if (first < 0) return;
        stopListening();
        // This process may be busy and notice the sound late, but not every piece comes late.
        resolve(millisecondsOf(recorded - samples.length + first) + Math.min(...delays));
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

function millisecondsOf(samples: number): number {
  return (samples / 2 / RATE) * 1000;
}
