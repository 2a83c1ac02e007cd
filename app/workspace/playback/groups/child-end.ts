import {
  type Cue,
  getCueDelayOutSeconds,
  getCueLoopRange,
  getCueTypeRecord,
  getDurationSeconds,
  getGroupLoopCount,
  getSoundSecondsLeft,
  getTotalSeconds,
  isEndless,
  isGroupCue,
} from '../../show-model';
import type { Engine } from '../engine';
import type { Run } from '../run/run';

/** Whether it has an end, and nothing repeats it for ever. */
export function endsByItself(cue: Cue, run: Run | null = null): boolean {
  if (isGroupCue(cue)) return getGroupLoopCount(cue) !== 0 || run?.loopReleased === true;
  const hasEnd = getDurationSeconds(cue) > 0 || getCueTypeRecord(cue).length !== 'typed or endless';
  // The page's own player repeats the loop of the cue alone, and none of its markers.
  return hasEnd && !(run?.player ? getCueLoopRange(cue, run) : isEndless(cue, run));
}

/** How long it still takes at most, by its own clock; 0 for what should have ended. */
export function getSecondsLeft(engine: Engine, run: Run): number {
  const { cue, phase, isGroup } = run;
  if (isGroup && phase === 'playing') {
    const children = engine.activeCues().filter(({ parent }) => parent === run);
    // Its round may last longer than what still plays in it.
    const leftOfPass = getDurationSeconds(cue) - engine.getMediaSeconds(run);
    return Math.max(0, leftOfPass, ...children.map((child) => getSecondsLeft(engine, child)));
  }
  const seconds = getTotalSeconds(cue);
  // Nobody knows how long it is: whoever waits asks again after a second.
  if (seconds === 0) return 1;
  if (phase !== 'playing') return seconds;
  const at = engine.getMediaSeconds(run);
  if (run.player) return Math.max(0, getDurationSeconds(cue) - at) + getCueDelayOutSeconds(cue);
  return getSoundSecondsLeft(cue, at) + getCueDelayOutSeconds(cue);
}
