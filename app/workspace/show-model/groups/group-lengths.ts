import { formatDuration } from '../../../morvane-core/time-text';
import type { Cue, CueFields } from '../cue/cue';
import { getCueEditorRuntimeModel } from '../cue/cue-points';
import { isGroupCue, isPlayableCue } from '../cue/cue-types';
import { getCueDelayInSeconds, getCueDelayOutSeconds, getDurationSeconds } from '../cue/durations';
import { getGroupLoopCount, getGroupPlaybackMode } from './group-mode';
import { getPlayableGroupChildren, isInGroup } from './group-tree';

/** How long cues and groups take, in seconds. */

/** The length of the cue's media from In to Out. */
export function getPlayedSeconds(cue: Cue): number {
  const model = getCueEditorRuntimeModel(cue);
  return model ? model.outSeconds - model.inSeconds : getDurationSeconds(cue);
}

/** How long a cue takes with its Delay In and Delay Out, from In to Out. Repeats don't count. */
export function getTotalSeconds(cue: Cue): number {
  return delays(cue) + getPlayedSeconds(cue);
}

export interface GroupLength {
  /** One pass over the group's playable children. */
  once: number;
  /**
   * How long the whole run of the group takes, with its delays and, if their number is fixed, all
   * its passes.
   */
  total: number;
}

/** How long the groups of a list run, innermost first. */
export function getGroupLengths(cues: readonly Cue[]): ReadonlyMap<Cue, GroupLength> {
  const lengths = new Map<Cue, GroupLength>();
  const children = new Map<string, { longest: number; sum: number }>();
  for (let row = cues.length - 1; row >= 0; row -= 1) {
    const cue = cues[row];
    if (!cue) continue;
    let total: number;
    if (isGroupCue(cue)) {
      const { longest, sum } = children.get(cue.id) ?? { longest: 0, sum: 0 };
      const once = getGroupPlaybackMode(cue) === 'All' ? longest : sum;
      total = delays(cue) + once * Math.max(1, getGroupLoopCount(cue));
      lengths.set(cue, { once, total });
    } else if (!isInGroup(cue)) {
      continue;
    } else {
      total = getTotalSeconds(cue);
    }
    if (!isInGroup(cue) || !isPlayableCue(cue)) continue;
    const siblings = children.get(cue.parentId);
    if (siblings) {
      siblings.longest = Math.max(siblings.longest, total);
      siblings.sum += total;
    } else {
      children.set(cue.parentId, { longest: total, sum: total });
    }
  }
  return lengths;
}

/**
 * The right durations of those groups whose stored duration is wrong, innermost first. `edit` calls
 * it for each list that changed, so it goes through the list only once.
 */
export function updateAllGroupDurations(cues: readonly Cue[]): ReadonlyMap<Cue, CueFields> {
  const changes = new Map<Cue, CueFields>();
  for (const [cue, { once }] of getGroupLengths(cues)) {
    // A Random group is as long as the child that it plays, so at rest it has no length.
    const durationSeconds = getGroupPlaybackMode(cue) === 'Random' ? 0 : once;
    if (cue.durationSeconds === durationSeconds && cue.duration) continue;
    changes.set(cue, { durationSeconds, duration: formatDuration(durationSeconds) });
  }
  return changes;
}

function delays(cue: Cue): number {
  return getCueDelayInSeconds(cue) + getCueDelayOutSeconds(cue);
}

/** A child on the timeline of its group, in seconds, with its delays and all its passes. */
export interface ChildSpan {
  child: Cue;
  start: number;
  length: number;
}

/** What a Playlist plays, laid end to end. */
export function getPlaylistTimeline(group: Cue, cues: readonly Cue[]): ChildSpan[] {
  const lengths = getGroupLengths(cues);
  let start = 0;
  return getPlayableGroupChildren(group, cues).map((child) => {
    const length = lengths.get(child)?.total ?? getTotalSeconds(child);
    const span = { child, start, length };
    start += length;
    return span;
  });
}
