/** The time that whatever waits or measures goes by; tests move it by hand. */
export interface Clock {
  /** Milliseconds. Begins at the time of day and from then on only counts up. */
  now(): number;
  /** The time of day as the system has it, for what compares with that alone. */
  date(): Date;
  /** Calls once after `ms`, however long that is. Returns the end of the wait. */
  after(ms: number, run: () => void): () => void;
  /** Calls again and again, `ms` apart. Returns the end of it. */
  every(ms: number, run: () => void): () => void;
  /** Calls once before the next picture is drawn. Returns the end of the wait. */
  frame(run: () => void): () => void;
}

/** The longest wait that a timer of the system can hold. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

export function createSystemClock(): Clock {
  const startedAt = Date.now() - performance.now();
  const now = () => startedAt + performance.now();

  return {
    now,
    date: () => new Date(),

    after(ms, run) {
      const due = now() + ms;
      let timer: ReturnType<typeof setTimeout>;
      const wait = () => {
        const left = due - now();
        timer =
          left > LONGEST_TIMER_MS
            ? setTimeout(wait, LONGEST_TIMER_MS)
            : setTimeout(run, Math.max(0, left));
      };
      wait();
      return () => clearTimeout(timer);
    },

    every(ms, run) {
      const timer = setInterval(run, ms);
      return () => clearInterval(timer);
    },

    frame(run) {
      if (typeof requestAnimationFrame === 'undefined') {
        const timer = setTimeout(run, 16);
        return () => clearTimeout(timer);
      }
      const frame = requestAnimationFrame(run);
      return () => cancelAnimationFrame(frame);
    },
  };
}
