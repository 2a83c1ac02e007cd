import type { Clock } from './clock';

/**
 * The timers of one thing that can be paused. In a pause they stand still together, also those
 * that are set meanwhile; after it each waits for the time that it had left.
 */
export interface PausableTimers {
  /** Calls once after `ms` that weren't paused. Returns the end of the wait. */
  after(ms: number, run: () => void): () => void;
  pause(): void;
  resume(): void;
  /** Drops all timers, and takes no more. */
  end(): void;
}

interface Timer {
  /** The milliseconds that were left when the timer was last set going. */
  left: number;
  since: number;
  run: () => void;
  /** Null while the timer stands still. */
  cancel: (() => void) | null;
}

export function createPausableTimers(clock: Clock, { paused = false } = {}): PausableTimers {
  const timers = new Set<Timer>();
  let state: 'running' | 'paused' | 'ended' = paused ? 'paused' : 'running';

  function setGoing(timer: Timer): void {
    timer.since = clock.now();
    timer.cancel = clock.after(timer.left, () => {
      timers.delete(timer);
      timer.run();
    });
  }

  function remove(timer: Timer): void {
    timers.delete(timer);
    timer.cancel?.();
  }

  return {
    after(ms, run) {
      const timer: Timer = { left: Math.max(0, ms), since: 0, run, cancel: null };
      if (state === 'ended') return () => {};
      timers.add(timer);
      if (state === 'running') setGoing(timer);
      return () => remove(timer);
    },

    pause() {
      if (state !== 'running') return;
      state = 'paused';
      for (const timer of timers) {
        timer.cancel?.();
        timer.cancel = null;
        timer.left = Math.max(0, timer.left - (clock.now() - timer.since));
      }
    },

    resume() {
      if (state !== 'paused') return;
      state = 'running';
      for (const timer of timers) setGoing(timer);
    },

    end() {
      state = 'ended';
      for (const timer of timers) remove(timer);
    },
  };
}
