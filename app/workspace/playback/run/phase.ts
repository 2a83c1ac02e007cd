import type { Phase } from './active-cue';
import type { Run } from './run';

const ORDER: readonly Phase[] = [
  'delay-in',
  'starting',
  'playing',
  'delay-out',
  'stopping',
  'ended',
];

/**
 * Moves the run on, and drops what was to end its last phase. Nobody else writes the phase. False
 * when the run has come as far already: what reports late takes nothing back.
 */
export function moveToPhase(run: Run, phase: Phase): boolean {
  if (ORDER.indexOf(phase) <= ORDER.indexOf(run.phase)) return false;
  const written: { phase: Phase } = run;
  written.phase = phase;
  run.phaseEnd?.cancel();
  run.phaseEnd = null;
  return true;
}

/** Nothing of the run may be heard or seen any more; one that fades out still is. */
export function isMediaOver({ phase }: Pick<Run, 'phase'>): boolean {
  return phase === 'delay-out' || phase === 'ended';
}

/** The run was stopped and fades out, or is over: nothing pauses, moves or follows it any more. */
export function isEnding({ phase }: Pick<Run, 'phase'>): boolean {
  return phase === 'stopping' || phase === 'ended';
}
