import {
  getTimecodeCueRange,
  normalizeTimecodeFrameRate,
  normalizeTimecodeSource,
} from '../../../morvane-core/control/timecode';
import type { ActiveCue } from '../../playback';
import type { TimecodePosition } from '..';
import type { TimecodePass } from '../start-rules/timecode-pass';
import type { TimecodeSession } from './session';

/** One run of a Timecode cue. */
export interface RunningTimecode extends Readonly<Omit<TimecodePosition, 'frame'>> {
  readonly active: ActiveCue;
  /** The MIDI output that the cue needs, if any. */
  output: string;
  /** Set from the moment in which the session begins to open. */
  opening: Promise<TimecodeSession> | null;
  session: TimecodeSession | null;
  /** From which frame the device was told to run on, and when. */
  told: { frame: number; at: number };
  isPaused: boolean;
  isHeld: boolean;
  isStopped: boolean;
  /** The device didn't answer the last time it was asked. This is logged once. */
  isSilent: boolean;
  readonly pass: TimecodePass;
}

export function describeTimecode(active: ActiveCue): RunningTimecode {
  const { cue } = active;
  const frameRate = normalizeTimecodeFrameRate(cue.timecodeFrameRate);
  const { fromFrame, toFrame } = getTimecodeCueRange(cue, frameRate);
  return {
    active,
    source: normalizeTimecodeSource(cue.timecodeSource),
    frameRate,
    fromFrame,
    toFrame,
    output: '',
    opening: null,
    session: null,
    told: { frame: fromFrame, at: 0 },
    isPaused: active.pausedAt !== null,
    isHeld: false,
    isStopped: false,
    isSilent: false,
    pass: { previousFrame: fromFrame },
  };
}
