import { formatDuration, parseDurationToSeconds } from '../../morvane-core/time-text';
import {
  formatTimecodeFrameNumber,
  getTimecodeCueRange,
  getTimecodeRateInfo,
} from '../../morvane-core/timecode';
import type { Cue, CueFields } from './cue';
import { getCueTypeName, isGroupCue, isPlayableCue } from './cue-types';
import { getGroupLoopCount, getGroupPlaybackMode } from './group-mode';

/** How long cues and groups last, in seconds. */

/** The length without delays; of a group, one pass. A Random group has none of its own. */
export function getDurationSeconds(cue: Cue): number {
  const type = getCueTypeName(cue);
  if (type === 'fade') return Math.max(0, Number(cue.fadeGainTime) || 0);
  if (type === 'timecode') {
    const { durationFrames } = getTimecodeCueRange(cue);
    return durationFrames / getTimecodeRateInfo(cue.timecodeFrameRate).actualFps;
  }
  return (
    known(cue.durationSeconds) ??
    known(cue.mvmedia?.durationSeconds) ??
    Math.max(0, parseDurationToSeconds(cue.duration))
  );
}

/** The length as the cue table shows it. */
export function getDurationDisplay(cue: Cue): string {
  if (getCueTypeName(cue) === 'timecode') {
    return formatTimecodeFrameNumber(
      getTimecodeCueRange(cue).durationFrames,
      cue.timecodeFrameRate,
    );
  }
  const seconds = getDurationSeconds(cue);
  if (seconds > 0) return formatDuration(seconds);
  return cue.mvmedia?.durationDisplay || cue.duration || '00:00';
}

export function getCueDelayInSeconds(cue: Cue): number {
  return Math.max(0, parseDurationToSeconds(cue.preWait));
}

export function getCueDelayOutSeconds(cue: Cue): number {
  return Math.max(0, parseDurationToSeconds(cue.postWait));
}

/** With Delay In and Delay Out. */
export function getTotalSeconds(cue: Cue): number {
  return Math.max(0, delays(cue) + getDurationSeconds(cue));
}

export function isMediaCue(cue: Cue): boolean {
  return ['audio', 'video'].includes(getCueTypeName(cue));
}

/** What a cue stores of its media's length; null when that isn't known. */
export function mediaLengthFields(cue: Cue, seconds: number): CueFields | null {
  if (known(seconds) === undefined) return null;
  const duration = formatDuration(seconds);
  const isEndOpen = ['', '00:00', '00:00.000'].includes(cue.endTime ?? '');
  return {
    durationSeconds: seconds,
    duration,
    ...(isEndOpen && { endTime: duration }),
    mvmedia: {
      format: 'mvmedia',
      version: 2,
      mediaType: getCueTypeName(cue) === 'video' ? 'Video' : 'Audio',
      sourcePath: cue.file ?? '',
      ...cue.mvmedia,
      durationSeconds: seconds,
      durationDisplay: duration,
    },
  };
}

export interface GroupLength {
  /** One pass over its playable children. */
  once: number;
  /** Until what waits for it goes on: with its delays, and with every pass when they are counted. */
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
      total = Math.max(0, delays(cue) + once * Math.max(1, getGroupLoopCount(cue)));
      lengths.set(cue, { once, total });
    } else if (cue.parentId === undefined) {
      continue;
    } else {
      total = getTotalSeconds(cue);
    }
    if (cue.parentId === undefined || !isPlayableCue(cue)) continue;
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
 * The durations of a list's groups that are no longer right, innermost first. `edit` calls it for
 * each list that changed, so it takes one pass.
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
  return parseDurationToSeconds(cue.preWait) + parseDurationToSeconds(cue.postWait);
}

function known(seconds: unknown): number | undefined {
  return typeof seconds === 'number' && Number.isFinite(seconds) && seconds > 0
    ? seconds
    : undefined;
}
