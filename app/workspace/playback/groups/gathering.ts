import type { Run } from '../run/run';

/** Media that wait for each other. */
export interface Gathering {
  /** This run is ready, or isn't waited for any longer. */
  dismiss(run: Run): void;
  /** Settles once nobody is waited for, or the time is over; tells which. */
  readonly over: Promise<'complete' | 'late'>;
}

interface Patience {
  longestWaitMs: number;
  /** When the wait begins: a busy machine needs long for many sounds, but not for each next one. */
  since: 'start' | 'last ready';
}

/** A run that ends is dismissed by itself. */
export function createGathering(
  members: readonly Run[],
  group: Run,
  { longestWaitMs, since }: Patience,
): Gathering {
  const awaited = new Set(members);
  let settle: (how: 'complete' | 'late') => void = () => {};
  const over = new Promise<'complete' | 'late'>((resolve) => {
    settle = resolve;
  });
  const wait = () => group.timers.after(longestWaitMs, () => settle('late'));
  let stopWaiting = wait();

  function dismiss(run: Run): void {
    if (!awaited.delete(run) || (awaited.size > 0 && since === 'start')) return;
    stopWaiting();
    if (awaited.size > 0) stopWaiting = wait();
    else settle('complete');
  }

  for (const run of members) run.decks.push({ stop: () => dismiss(run) });
  return { dismiss, over };
}
