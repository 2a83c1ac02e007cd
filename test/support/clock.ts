import { setImmediate as otherWorkDone } from 'node:timers/promises';
import type { Clock } from '../../app/morvane-core/clock';

export interface HandClock extends Clock {
  /** How many waits there are. */
  readonly waiting: number;
  /**
   * Lets time pass: whatever falls due runs in the order of its time, and promises that are
   * settled by it are followed up before the next one runs. What a timer throws, this throws.
   */
  move(ms: number): Promise<void>;
}

interface Wait {
  due: number;
  run: () => void;
}

const FRAME_MS = 16;

/** A clock that stands still until a test moves it. */
export function createHandClock(startsAt = new Date('2026-03-14T19:30:00')): HandClock {
  let now = startsAt.getTime();
  const waits = new Set<Wait>();

  function wait(due: number, run: () => void): () => void {
    const entry = { due, run };
    waits.add(entry);
    return () => waits.delete(entry);
  }

  /** Of those due at the same time, the one that has waited longest. */
  function next() {
    let first: Wait | undefined;
    for (const entry of waits) if (!first || entry.due < first.due) first = entry;
    return first;
  }

  return {
    get waiting() {
      return waits.size;
    },
    now: () => now,
    date: () => new Date(now),
    after: (ms, run) => wait(now + Math.max(0, ms), run),
    frame: (run) => wait((Math.floor(now / FRAME_MS) + 1) * FRAME_MS, run),

    every(ms, run) {
      const again = () => {
        end = wait(now + Math.max(1, ms), again);
        run();
      };
      let end = wait(now + Math.max(1, ms), again);
      return () => end();
    },

    async move(ms) {
      const until = now + ms;
      await otherWorkDone();
      for (let entry = next(); entry && entry.due <= until; entry = next()) {
        waits.delete(entry);
        now = entry.due;
        entry.run();
        await otherWorkDone();
      }
      now = until;
    },
  };
}
