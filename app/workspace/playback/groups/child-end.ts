import {
  type Cue,
  cueSupportsMediaSource,
  getCueLoopRange,
  getGroupLoopCount,
  getTotalSeconds,
  isGroupCue,
} from '../../show-model';
import type { Engine } from '../engine';
import type { Run } from '../run';

/** Whether it has an end, and nothing repeats it for ever. */
export function endsByItself(cue: Cue, run: Run | null = null): boolean {
  if (isGroupCue(cue)) return getGroupLoopCount(cue) !== 0 || run?.loopReleased === true;
  const hasEnd = getTotalSeconds(cue) > 0 || cueSupportsMediaSource(cue.type);
  return hasEnd && getCueLoopRange(cue, run) === null;
}

/** How long it still takes at most, by its own clock; 0 for what should have ended. */
export function getSecondsLeft(engine: Engine, run: Run): number {
  const { cue, phase, isGroup } = run;
  if (isGroup && phase === 'playing') {
    const children = engine.activeCues().filter(({ parent }) => parent === run);
    return Math.max(0, ...children.map((child) => getSecondsLeft(engine, child)));
  }
  const seconds = getTotalSeconds(cue);
  // It may be a file whose length nobody knows: time to ask again.
  if (seconds === 0) return 1;
  return phase === 'playing' ? Math.max(0, seconds - engine.getMediaSeconds(run)) : seconds;
}
