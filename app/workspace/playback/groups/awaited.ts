import {
  asPlayed,
  getCueLoopRange,
  getCueTypeRecord,
  getGroupLoopCount,
  getGroupPlaybackMode,
  getSoundSecondsLeft,
  getTotalSeconds,
  isEndless,
  isMediaCue,
} from '../../show-model';
import type { Engine } from '../engine';
import { getLengths } from '../run/lengths';
import type { Run } from '../run/run';

/**
 * How long a round of an All group lasts by its own clock; null when it lasts until its last child has
 * ended.
 */
export function getRoundSeconds(group: Run): number | null {
  const isEndless = getGroupLoopCount(group.cue) === 0;
  return (!isEndless && getLengths(group).media) || null;
}

/**
 * How long the end of a group's round waits for what it still plays: so many seconds at most, or
 * null for nothing. A round that has a length waits only for what ends without anybody's help. Any
 * other one waits until its last child has ended, however long that takes: Infinity.
 */
export function getSecondsToWait(engine: Engine, group: Run, hasLength: boolean): number | null {
  const children = getChildren(engine, group);
  if (!hasLength) return children.length > 0 ? Number.POSITIVE_INFINITY : null;
  const seconds = children
    .filter(({ pausedAt }) => pausedAt === null)
    .map((child) => getSecondsLeft(engine, child))
    .filter(Number.isFinite);
  return seconds.length > 0 ? Math.max(...seconds) : null;
}

function getChildren(engine: Engine, group: Run): Run[] {
  return engine.activeCues().filter(({ parent }) => parent === group);
}

/**
 * How long a run still takes by its own clock, at most: 0 when it should have ended, or will
 * although something in it goes on for ever. Infinity when it won't end.
 */
function getSecondsLeft(engine: Engine, run: Run): number {
  const { phase, isGroup } = run;
  const cue = asPlayed(run);
  const { media, delayOut } = getLengths(run);
  // Whatever still plays in a group ends with it.
  if (phase === 'delay-out') return delayOut;
  if (isForEver(run)) return Number.POSITIVE_INFINITY;
  if (isGroup && phase === 'playing') {
    const left = getChildren(engine, run).map((child) => getSecondsLeft(engine, child));
    const endsAnyway = getGroupPlaybackMode(cue) === 'All' && getRoundSeconds(run) !== null;
    if (endsAnyway && left.includes(Number.POSITIVE_INFINITY)) return 0;
    // The round of a group may last longer than what still plays in it.
    return Math.max(0, media - engine.getMediaSeconds(run), ...left);
  }
  const seconds = getTotalSeconds(cue);
  // Nobody knows how long the cue is: whoever waits asks again after a second.
  if (seconds === 0) return 1;
  // A film that isn't ready yet joins the others where they are by then.
  const joinsLater = phase === 'starting' && run.mediaStartTime !== null;
  if (phase !== 'playing' && !joinsLater) return seconds;
  const at = engine.getMediaSeconds(run);
  const hasPasses = isMediaCue(cue) && !run.player;
  return (hasPasses ? getSoundSecondsLeft(cue, at) : Math.max(0, media - at)) + delayOut;
}

function isForEver(run: Run): boolean {
  const { isGroup, player, loopReleased } = run;
  const cue = asPlayed(run);
  if (isGroup) return getGroupLoopCount(cue) === 0 && !loopReleased;
  // The page's own player repeats the loop of the cue alone, and none of its markers.
  if (player ? getCueLoopRange(cue, run) : isEndless(cue, run)) return true;
  return getLengths(run).media === 0 && getCueTypeRecord(cue).length === 'typed or endless';
}
