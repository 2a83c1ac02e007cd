import {
  asPlayed,
  type Cue,
  getCueDelayOutSeconds,
  getCueEditorRuntimeModel,
  getCueLoopRange,
  getCueTypeRecord,
  getDurationSeconds,
  getGroupLoopCount,
  getPlayedSeconds,
  isGroupCue,
  isMediaCue,
  type PlayedCue,
} from '../../show-model';
import { getLengths } from './lengths';
import type { Run } from './run';

/** Where a run stands: so many seconds into one of its parts. */
export interface PlaceInRun {
  phase: 'delay-in' | 'playing' | 'delay-out';
  seconds: number;
}

type Placed = PlayedCue &
  Pick<Run, 'isGroup' | 'phase' | 'loopReleased' | 'begunLengths' | 'group'>;

/**
 * Where in its run a second lies, counted from the beginning of the Delay In. Starts, seeks and
 * groups all go by this.
 */
export function placeInRun(run: Placed, seconds: number): PlaceInRun {
  const cue = asPlayed(run);
  const { delayIn, media, delayOut } = getLengths(run);
  // Nothing is played again. The card counts on from the media's length, an unknown one as 0.
  if (run.phase === 'delay-out') {
    const since = Math.max(0, seconds - delayIn - media);
    return { phase: 'delay-out', seconds: Math.min(since, delayOut) };
  }
  if (seconds < delayIn) return { phase: 'delay-in', seconds: Math.max(0, seconds) };
  const played = seconds - delayIn;
  const loop = isMediaCue(cue) ? getCueLoopRange(cue, run) : null;
  if (loop) {
    return { phase: 'playing', seconds: played < loop.loopOut ? played : loop.loopIn };
  }
  const length = run.isGroup ? getGroupSeconds(run) : getPlayingSeconds(cue, media);
  // What takes no time has its turn all the same when it is started at its beginning.
  if (played === 0 || played < length) return { phase: 'playing', seconds: played };
  return { phase: 'delay-out', seconds: Math.min(played - length, delayOut) };
}

/**
 * The second of its card at which a cue stands so long after its beginning: cards count the whole
 * media, of which its points may have cut off the beginning and the end.
 */
export function toCardSeconds(
  run: PlayedCue & Pick<Run, 'begunLengths'>,
  sinceBeginning: number,
): number {
  const cue = asPlayed(run);
  const { delayIn } = getLengths(run);
  if (sinceBeginning <= delayIn) return sinceBeginning;
  const played = getPlayedSeconds(cue);
  return sinceBeginning < delayIn + played
    ? sinceBeginning + (getCueEditorRuntimeModel(cue)?.inSeconds ?? 0)
    : sinceBeginning + getDurationSeconds(cue) - played;
}

/** Whether a cue that has begun so long ago would be done by now. */
export function isOverAfter(cue: Cue, sinceBeginning: number): boolean {
  if (sinceBeginning === 0) return false;
  const run: Placed = {
    cue,
    isGroup: isGroupCue(cue),
    phase: 'delay-in',
    loopReleased: false,
    begunLengths: {},
    begunAs: null,
    group: null,
  };
  const place = placeInRun(run, toCardSeconds(run, sinceBeginning));
  return place.phase === 'delay-out' && place.seconds === getCueDelayOutSeconds(cue);
}

/** How long a cue plays between its delays. Infinity: until it is ended, or nobody knows. */
function getPlayingSeconds(cue: Cue, seconds: number): number {
  const { length } = getCueTypeRecord(cue);
  if (length === 'nothing') return 0;
  const isLength = seconds > 0 || length === 'typed' || length === 'fade time';
  return isLength ? seconds : Number.POSITIVE_INFINITY;
}

/** All rounds of a group together. Once it plays, its seconds are those of the present round. */
function getGroupSeconds(run: Placed): number {
  const { cue, group } = run;
  const once = getDurationSeconds(asPlayed(run)) || Number.POSITIVE_INFINITY;
  if (group) return group.isLastRound() ? once : Number.POSITIVE_INFINITY;
  return once * (getGroupLoopCount(cue) || Number.POSITIVE_INFINITY);
}
