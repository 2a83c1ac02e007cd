import type { Jump, Run } from './run';

/** The run's timers wait, and its clocks show the same, until `goOn`. */
export function standStill(run: Run, now: number): void {
  run.stoodStillAt ??= now;
  run.timers.pause();
}

/** The run's time goes on, unless it is still paused or on its way to another place. */
export function goOn(run: Run, now: number): void {
  if (run.stoodStillAt === null || run.pausedAt !== null || run.jump !== null) return;
  const length = now - run.stoodStillAt;
  run.stoodStillAt = null;
  run.lifecycleStartTime += length;
  if (run.mediaStartTime !== null) run.mediaStartTime += length;
  if (run.postWaitStartTime !== null) run.postWaitStartTime += length;
  if (run.round) run.round.beganAt += length;
  run.timers.resume();
}

/** The runs are on their way to another place, whatever jump they were on before. */
export function setOut(runs: readonly Run[], jump: Jump, now: number): void {
  for (const run of runs) {
    run.jump = jump;
    standStill(run, now);
  }
}

/** The jump is over. Answers the runs that were still on it: a later one moves what it has taken over. */
export function arrive(runs: readonly Run[], jump: Jump, now: number): Run[] {
  const arrived = runs.filter((run) => run.jump === jump);
  for (const run of arrived) {
    run.jump = null;
    goOn(run, now);
  }
  return arrived;
}
