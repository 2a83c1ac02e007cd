import {
  asPlayed,
  getDurationSeconds,
  getGroupPlaybackMode,
  getSoundEndSeconds,
} from '../../show-model';
import type { ActiveCue } from './active-cue';
import { getLengths } from './lengths';

/** How long a running cue is, and how far it has got, as the operator reads it. In seconds. */
export interface DisplayTimes {
  elapsed: number;
  /** More than 0, so that it can divide. */
  total: number;
  /** Less than from `elapsed` to `total` when the sound ends before its file. */
  left: number;
}

export type ClockedCue = Pick<
  ActiveCue,
  | 'cue'
  | 'isGroup'
  | 'parent'
  | 'phase'
  | 'begunLengths'
  | 'begunAs'
  | 'lifecycleStartTime'
  | 'postWaitStartTime'
  | 'player'
>;

/** The time as a run sees it (`timeOf`), and where its media stands then. */
export interface Moment {
  now: number;
  mediaSeconds: number;
}

const LEAST_TOTAL = 0.01;

/** Counts from GO through Delay In, media and Delay Out. Seeks go by it. */
export function getLifecycleTimes(run: ClockedCue, { now, mediaSeconds }: Moment): DisplayTimes {
  const { delayIn, media, delayOut } = getLengths(run);
  const total = Math.max(LEAST_TOTAL, delayIn + media + delayOut);
  let elapsed = delayIn + mediaSeconds;
  if (run.phase === 'delay-in') {
    elapsed = Math.min(delayIn, (now - run.lifecycleStartTime) / 1000);
  } else if (run.postWaitStartTime !== null) {
    elapsed = delayIn + media + (now - run.postWaitStartTime) / 1000;
  }
  elapsed = Math.min(total, Math.max(0, elapsed));
  // The page's own player knows no Out point and goes on to the end of the file.
  const played = asPlayed(run);
  const cutOff =
    run.player || run.postWaitStartTime !== null
      ? 0
      : getDurationSeconds(played) - getSoundEndSeconds(played);
  return { elapsed, total, left: Math.max(0, total - elapsed - Math.max(0, cutOff)) };
}

/**
 * Whether the card of a run counts the Delay In down, and from then on the media up from 0. Groups,
 * and what they play one by one, are shown as a whole.
 */
export function usesDelayPreRollDisplay({ isGroup, parent }: ClockedCue): boolean {
  return parent ? getGroupPlaybackMode(asPlayed(parent)) === 'All' : !isGroup;
}

/** As `getLifecycleTimes`, without the Delay In, which is over. */
export function getPreRollTimes(run: ClockedCue, moment: Moment): DisplayTimes {
  const { elapsed, total, left } = getLifecycleTimes(run, moment);
  const { delayIn } = getLengths(run);
  return {
    left,
    elapsed: Math.max(0, elapsed - delayIn),
    total: Math.max(LEAST_TOTAL, total - delayIn),
  };
}
