import type { VideoDisplay, VideoReports } from '../../bridge/requests/video';
import type { ActiveCue } from '../playback';
import type { Cue } from '../show-model';

/** Shows running cues on the video outputs. */
export interface Video {
  /**
   * Has the cue's output load its picture and go to this second. Resolves when the picture can be
   * shown, or takes too long; rejects with what is wrong. Its end is reported to playback.
   */
  start(active: ActiveCue, how: VideoStart): Promise<void>;
  /** Lets pictures that are ready appear and play, all in the same moment. */
  begin(ready: readonly ActiveCue[]): void;
  /** The runs whose pictures were replaced by other cues than these, which may share an output. */
  findReplaced(actives: readonly ActiveCue[]): ActiveCue[];
  /** Whether the replaced picture is to come back by itself, and others still have its place. */
  isReplacedInPause(active: ActiveCue): boolean;
  /** The start `by` has called for cues that run already, and that these starts have led to. */
  callAgain(starts: ReadonlySet<number>, by: number): void;
  /** Brings a replaced picture back, to where its cue is by now. */
  showAgain(active: ActiveCue): Promise<void>;
  pause(actives: readonly ActiveCue[]): void;
  resume(actives: readonly ActiveCue[]): void;
  /** Moves the picture to this second, and leaves it paused when it is. */
  seek(active: ActiveCue, seconds: number): void;
  /** The clock of the cue was corrected. A picture that goes by it is told so at once. */
  followClock(active: ActiveCue): void;
  /** Follows the cue's loop after it was changed or let go. */
  updateLoop(active: ActiveCue): void;
  /** Brings a picture's own sound to this linear gain; nothing for a cue without any. */
  setVolume(active: ActiveCue, volume: number, rampMs?: number): void;
  /** Takes the picture from its output, at once or when a film that follows is seen. */
  stop(active: ActiveCue): void;
  /** Ends every picture and closes the outputs. */
  closeVideoOutputScreen(): void;
  /** How loud the output plays the cue, linear; null when it is silent or unknown. */
  getLevel(active: ActiveCue): { left: number; right: number } | null;

  /** The name of the output that the film goes to, since its own isn't in the show; else ''. */
  getStandInOutput(cue: Cue): string;
  /** The display of the cue's output, as the settings name it, while it isn't connected; else ''. */
  getMissingDisplay(cue: Cue): string;
  /** The name of the cue's output when none of its zones shows the film; else ''. */
  getOutputWithoutZone(cue: Cue): string;
  /** Why no output can show the cue's film as it is, and what to do; else ''. */
  getFilmFault(cue: Cue): string;

  /** What the outputs report. */
  handleStatus(report: VideoReports['video-output-status']): void;
  handleEnded(report: VideoReports['video-output-ended']): void;
  handleError(report: VideoReports['video-output-error']): void;
  handleDisplays(connected: readonly VideoDisplay[]): void;
}

export interface VideoStart {
  atSeconds: number;
  /**
   * What plays the sound: the output, or a native engine. Where the engine has failed, the output
   * does, but rather shows the picture in silence than not at all.
   */
  sound: 'output' | 'output-if-possible' | 'native' | 'none';
}
