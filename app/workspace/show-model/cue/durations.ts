import {
  formatTimecodeFrameNumber,
  getTimecodeCueRange,
  getTimecodeRateInfo,
} from '../../../morvane-core/control/timecode';
import { formatDuration, parseDurationToSeconds } from '../../../morvane-core/time-text';
import type { Cue } from './cue';
import { getCueTypeRecord } from './cue-types';

/** How long cues last, in seconds. */

/**
 * The length of a cue without its delays; of a group, the length of one pass. A Random group has
 * none, since it is as long as the child that it plays.
 */
export function getDurationSeconds(cue: Cue): number {
  switch (getCueTypeRecord(cue).length) {
    case 'typed':
    case 'typed or endless':
      return getTypedSeconds(cue);
    case 'fade time':
      return Math.max(0, Number(cue.fadeGainTime) || 0);
    case 'timecode range': {
      const { durationFrames } = getTimecodeCueRange(cue);
      return durationFrames / getTimecodeRateInfo(cue.timecodeFrameRate).actualFps;
    }
    default:
      return getExactMediaSeconds(cue) ?? getTypedSeconds(cue);
  }
}

/** The length of the cue's media; undefined while whole seconds at most are known. */
export function getExactMediaSeconds({ durationSeconds, mvmedia }: Cue): number | undefined {
  return known(durationSeconds) ?? known(mvmedia?.durationSeconds);
}

function getTypedSeconds({ duration }: Cue): number {
  return Math.max(0, parseDurationToSeconds(duration));
}

/** The length as the cue table shows it. */
export function getDurationDisplay(cue: Cue): string {
  if (cue.type === 'Timecode') {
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

/** Whether a stored time in the media says nothing, and so means the end of the media. */
export function isOpenEnd(time: string | undefined): boolean {
  return ['', '00:00', '00:00.000'].includes(time ?? '');
}

/**
 * Whether the cue's loop is set to end where its media does. Such a loop does so with other media,
 * too.
 */
export function loopsToEnd(cue: Cue): boolean {
  const end = getDurationSeconds(cue);
  return end > 0 && parseDurationToSeconds(cue.loopOut) > end - 0.001;
}

/** The seconds, if they are a length; 0 and what is no number mean that none is known. */
export function known(seconds: unknown): number | undefined {
  return typeof seconds === 'number' && Number.isFinite(seconds) && seconds > 0
    ? seconds
    : undefined;
}
