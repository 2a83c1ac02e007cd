import { getGroupPlaybackMode } from '../groups/group-mode';
import type { Cue } from './cue';
import { isGroupCue } from './cue-types';

/** What a run says of the cue that it plays. */
export interface PlayedCue {
  readonly cue: Cue;
  /** The cue as it was while it still had the file with which the run has begun; null before. */
  readonly begunAs: Cue | null;
}

/**
 * The cue as it is heard and seen in this run. What the operator edits counts at once, but not another
 * file, nor what is then set for that one: the run still plays the old one. So it is with a group that
 * gets another "Playback", or whose cues get other files when they have begun.
 */
export function asPlayed({ cue, begunAs }: PlayedCue): Cue {
  return begunAs && !playsTheSame(cue, begunAs) ? begunAs : cue;
}

export function playsTheSame(one: Cue, other: Cue): boolean {
  if (isGroupCue(one)) {
    const isSameMode = getGroupPlaybackMode(one) === getGroupPlaybackMode(other);
    return isSameMode && one.durationSeconds === other.durationSeconds;
  }
  return one.file === other.file && one.fileBlob === other.fileBlob;
}
