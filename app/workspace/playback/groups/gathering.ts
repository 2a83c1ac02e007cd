import type { Run } from '../run/run';

/** Media that wait for each other. */
export interface Gathering {
  /** This one is ready, or isn't waited for any longer. */
  release(run: Run): void;
  /** Settles once nobody is waited for, or the time is over; tells which. */
  readonly over: Promise<'complete' | 'late'>;
}

/** Whoever ends leaves by itself. */
export function createGathering(
  members: readonly Run[],
  group: Run,
  longestWaitMs: number,
): Gathering {
  const awaited = new Set(members);
  let settle: (how: 'complete' | 'late') => void = () => {};
  const over = new Promise<'complete' | 'late'>((resolve) => {
    settle = resolve;
  });
  const stopWaiting = group.timers.after(longestWaitMs, () => settle('late'));

  function release(run: Run): void {
    awaited.delete(run);
    if (awaited.size > 0) return;
    stopWaiting();
    settle('complete');
  }

  for (const run of members) run.decks.push({ stop: () => release(run) });
  return { release, over };
}
