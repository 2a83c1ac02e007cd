import { formatDurationPrecise, parseDurationToSeconds } from '../../../morvane-core/time-text';
import type { Cue, CueFields } from './cue';
import { isMediaCue } from './cue-types';
import { getDurationSeconds, isOpenEnd } from './durations';

/** What a cue repeats, in seconds of its media. */
export interface LoopRange {
  loopIn: number;
  /** Infinity: the end of the media, which nobody knows. */
  loopOut: number;
}

/** What a run says of its loop. */
export interface LoopState {
  /** The operator has let the loop go: it ends with this pass. */
  readonly loopReleased: boolean;
}

/** Seconds. No engine can repeat less. */
const SHORTEST_LOOP = 0.05;

/** Whether the cue repeats its media without end, in any of the ways in which shows say so. */
export function cueLoopIsEnabled(cue: Cue): boolean {
  if (!isMediaCue(cue)) return false;
  const mode = String(cue.loopMode ?? '').toLowerCase();
  return (
    cue.loopEnabled === true ||
    cue.loop === true ||
    ['on', 'loop', 'infinite', 'count'].includes(mode)
  );
}

/** Whether the cue loops in this run. */
function activeCueLoopIsEnabled(run: LoopState | null, cue: Cue): boolean {
  return !run?.loopReleased && cueLoopIsEnabled(cue);
}

/** The cue's loop; null when it has none. A missing end is the end of the media. */
export function getCueLoopRange(cue: Cue, run: LoopState | null = null): LoopRange | null {
  if (!activeCueLoopIsEnabled(run, cue)) return null;
  const end = getDurationSeconds(cue) || Number.POSITIVE_INFINITY;
  const wantedIn = Math.max(0, parseDurationToSeconds(cue.loopIn));
  const loopIn = Math.min(wantedIn, Math.max(0, end - SHORTEST_LOOP));
  const wantedOut = parseDurationToSeconds(cue.loopOut);
  const loopOut = wantedOut > loopIn + SHORTEST_LOOP ? Math.min(wantedOut, end) : end;
  return { loopIn, loopOut };
}

/** The loop points that a cue still lacks: its whole media. */
export function ensureCueLoopDefaults(cue: Cue): CueFields {
  return {
    ...(!cue.loopIn && { loopIn: '00:00.000' }),
    ...(isOpenEnd(cue.loopOut) && { loopOut: formatDurationPrecise(getDurationSeconds(cue)) }),
  };
}
