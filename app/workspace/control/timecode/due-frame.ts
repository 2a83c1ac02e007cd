import { getTimecodeRateInfo } from '../../../morvane-core/control/timecode';
import type { Needs } from '../../services';
import type { RunningTimecode } from './running-timecode';

/** Where a timecode should be by the clock of its cue, which stands still in pauses and jumps. */
export interface DueFrame {
  /** With the part of the next frame that has passed. */
  exact(timecode: RunningTimecode): number;
  /** The frame that has been reached, or is at this second of the cue. */
  reached(timecode: RunningTimecode, seconds?: number): number;
  msToNext(timecode: RunningTimecode): number;
  /** Whether a device is where its cue is: it runs on by itself, and the cue goes by its song. */
  isInStep(timecode: RunningTimecode): boolean;
}

/** A device that is further off is brought back. */
const TOLERANCE_FRAMES = 1.5;
/** A frame that a seek leads to is reached, though its second can't be written exactly. */
const ROUNDING = 1e-4;

export function createDueFrame(services: Needs<'clock' | 'playback'>): DueFrame {
  function exact(
    { active, fromFrame, frameRate }: RunningTimecode,
    seconds = services.playback.getMediaSeconds(active),
  ): number {
    return fromFrame + seconds * getTimecodeRateInfo(frameRate).actualFps;
  }

  return {
    exact: (timecode) => exact(timecode),
    reached: (timecode, seconds) => Math.floor(exact(timecode, seconds) + ROUNDING),

    msToNext(timecode) {
      const frame = exact(timecode) + ROUNDING;
      const { actualFps } = getTimecodeRateInfo(timecode.frameRate);
      return Math.ceil(((Math.floor(frame) + 1 - frame) / actualFps) * 1000);
    },

    isInStep(timecode) {
      const { source, told, isPaused, frameRate } = timecode;
      if (source === 'internal' || isPaused) return true;
      const { actualFps } = getTimecodeRateInfo(frameRate);
      const frame = told.frame + ((services.clock.now() - told.at) / 1000) * actualFps;
      return Math.abs(exact(timecode) - frame) < TOLERANCE_FRAMES;
    },
  };
}
