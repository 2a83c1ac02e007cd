import type { VideoReports } from '../../bridge/requests/video';
import type { ActiveCue } from '../playback';

/** Shows running cues on the video outputs. */
export interface Video {
  /**
   * Shows the cue's picture on its output. Resolves when it plays or, where it has to wait, when
   * it is ready to; rejects with what is wrong. Its end is reported to playback.
   */
  start(active: ActiveCue, how: VideoStart): Promise<void>;
  /** Lets a picture begin that waited for its sound. */
  release(active: ActiveCue): void;
  /** Lets the pictures of a group begin in the same moment. */
  releaseGroupLaunch(launchId: string): void;
  pause(active: ActiveCue): void;
  resume(active: ActiveCue): void;
  /** Moves the picture to this second, and leaves it paused when it is. */
  seek(active: ActiveCue, seconds: number): void;
  /** Follows the cue's loop after it was changed or let go. */
  updateLoop(active: ActiveCue): void;
  /** Sets the linear gain of a picture's own sound; nothing for a cue without a picture. */
  setVolume(active: ActiveCue, volume: number): void;
  stop(active: ActiveCue): void;
  /** Ends every picture and closes the outputs. */
  closeVideoOutputScreen(): void;
  /** How loud the output plays the cue, linear; null when it is silent or unknown. */
  getLevel(active: ActiveCue): { left: number; right: number } | null;

  /** What the outputs report. */
  handleStatus(report: VideoReports['video-output-status']): void;
  handleEnded(report: VideoReports['video-output-ended']): void;
  handleError(report: VideoReports['video-output-error']): void;
}

export interface VideoStart {
  atSeconds: number;
  /** Whether the output plays the sound too, or the picture waits for a native engine to do it. */
  sound: 'output' | 'native' | 'none';
  /** The pictures of a group that begin in the same moment, and how many they are. */
  launch?: { id: string; size: number };
}

/** Not built yet: no picture starts. */
export function createVideo(): Video {
  const nothing = () => {};
  return {
    start: async () => {
      throw new Error('Video outputs are not available yet.');
    },
    release: nothing,
    releaseGroupLaunch: nothing,
    pause: nothing,
    resume: nothing,
    seek: nothing,
    updateLoop: nothing,
    setVolume: nothing,
    stop: nothing,
    closeVideoOutputScreen: nothing,
    getLevel: () => null,
    handleStatus: nothing,
    handleEnded: nothing,
    handleError: nothing,
  };
}
