import type { Cue } from '../../show-model';
import type { Lengths } from './lengths';

/**
 * One run of a cue or group, from GO until it is done or stopped. Playback alone makes and changes
 * it; what another area keeps about a run stays with that area, in a weak map.
 *
 * Times are those of the page's clock, in milliseconds. They move on by the length of each pause
 * and jump, so `engine.timeOf(run) - time` is what has passed without these.
 */
export interface ActiveCue {
  /** Unique while the page lives. */
  readonly id: number;
  /** The cue itself, so what the operator edits counts at once. */
  readonly cue: Cue;
  readonly isGroup: boolean;
  /** The run of the group that started this one. */
  readonly parent: ActiveCue | null;
  /**
   * The start that the run comes from: a later start has a higher number. All that one GO, rule or
   * message leads to by itself has the same number: what groups play, what follows, and what Play
   * cues start.
   */
  readonly start: number;
  readonly phase: Phase;
  /** Since when the run is paused; null while it isn't. */
  readonly pausedAt: number | null;
  /** The loop was let go: it ends with this pass. */
  readonly loopReleased: boolean;
  /** How long the parts take that have begun: an edit counts for those to come. */
  readonly begunLengths: Partial<Lengths>;
  /**
   * The cue as it was while it still had the file with which the run has begun; null before. For
   * `asPlayed`.
   */
  readonly begunAs: Cue | null;
  /** When the Delay In began, as if the run had never been paused or moved. */
  readonly lifecycleStartTime: number;
  /**
   * When the media stood at 0, likewise; null until it begins. A film that isn't ready when the
   * songs of its group begin has a time all the same, and joins them where it is due by then.
   */
  readonly mediaStartTime: number | null;
  /** When the Delay Out began, likewise; null before. */
  readonly postWaitStartTime: number | null;
  /** The audio output that the run started with, whatever the cue says by now. */
  readonly lockedAudioOutputDeviceId: string;
  /** The run by whose sound this one's time goes: itself, or one that it has begun with. */
  readonly goesBy: ActiveCue | null;
  /** What plays an Audio cue on the standard engine. */
  readonly player: HTMLMediaElement | null;
  /** The timecode that the run was started by, or follows from. */
  readonly call: TimecodeCall | null;
}

/** Running timecode has started this cue. */
export interface TimecodeCall {
  readonly timecode: ActiveCue;
  readonly cue: Cue;
}

/** Each run goes through these in order. It may skip some, and end in any. */
export type Phase =
  /** Waits for its time. */
  | 'delay-in'
  /** The media is being readied, silent and unseen. */
  | 'starting'
  /** Is heard or seen, or acts. */
  | 'playing'
  /** Done; waits before the next cue follows. */
  | 'delay-out'
  /** Fades out because it was stopped. Nothing follows from it any more. */
  | 'stopping'
  | 'ended';
