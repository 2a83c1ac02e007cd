import type { Cue } from '../../show-model';
import type { Lengths } from './lengths';

/**
 * One run of a cue or group, from GO until it is done or stopped. Playback alone makes and changes
 * it; what another area keeps about a run stays with that area, in a weak map.
 *
 * Times are those of the page's clock, in milliseconds. They move on by the length of each pause,
 * so `(pausedAt ?? now) - time` is what has passed without it.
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
   * The start that it comes from: a later one has a higher number. All that one GO, rule or message
   * leads to by itself has the same: what groups play, what follows, and what Play cues start.
   */
  readonly start: number;
  readonly phase: Phase;
  /** Since when it stands still, null while it runs. */
  readonly pausedAt: number | null;
  /** The operator let the loop go: it ends with this pass. */
  readonly loopReleased: boolean;
  /** Of its parts that have begun: an edit counts for those to come. */
  readonly begunLengths: Partial<Lengths>;
  /** When its Delay In began, as if it had never been paused or moved. */
  readonly lifecycleStartTime: number;
  /**
   * When its media stood at 0, likewise; null until it begins. One that isn't ready when those begin
   * that it belongs to has a time all the same, and joins them where it is due by then.
   */
  readonly mediaStartTime: number | null;
  /** When its Delay Out began, likewise; null before. */
  readonly postWaitStartTime: number | null;
  /** The audio output that it started with, whatever the cue says by now. */
  readonly lockedAudioOutputDeviceId: string;
  /** What plays it on the standard engine. */
  readonly player: HTMLMediaElement | null;
  /** The timecode that it was started by, or follows from. */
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
  /** Its media is being readied, silent and unseen. */
  | 'starting'
  /** Is heard or seen, or acts. */
  | 'playing'
  /** Done; waits before the next cue follows. */
  | 'delay-out'
  /** Fades out because it was stopped. Nothing follows from it any more. */
  | 'stopping'
  | 'ended';
