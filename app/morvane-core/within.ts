import type { Clock } from './clock';

/** What the work resolves to; null when that takes longer. The work goes on all the same. */
export async function within<Result>(
  clock: Pick<Clock, 'after'>,
  ms: number,
  work: Promise<Result>,
): Promise<Result | null> {
  let stopWaiting = () => {};
  const late = new Promise<null>((resolve) => {
    stopWaiting = clock.after(ms, () => resolve(null));
  });
  return Promise.race([work, late]).finally(stopWaiting);
}
