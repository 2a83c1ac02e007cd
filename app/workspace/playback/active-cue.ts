import type { Cue } from '../show-model';

/**
 * One run of a cue or group, from GO until it is done or stopped. Playback alone makes and changes
 * it; what another area keeps about a run stays with that area, in a weak map.
 *
 * Times are those of the page's clock, in milliseconds.
 */
export interface ActiveCue {
  /** Unique while the page lives. */
  readonly id: number;
  /** The cue itself, so what the operator edits counts at once. */
  readonly cue: Cue;
  /** The list that it runs in. Its row is wherever the cue stands there now. */
  readonly cueListId: string;
  readonly isGroup: boolean;
  /** The run of the group that started this one. */
  readonly parent: ActiveCue | null;
  /** In its Delay In, playing, or in its Delay Out. */
  readonly phase: 'delay-in' | 'playing' | 'delay-out';
  /** Since when it stands still, null while it runs. */
  readonly pausedAt: number | null;
  /** It fades out and is about to end: nothing may follow from it any more. */
  readonly stopping: boolean;
  /** The operator let the loop go: it ends with this pass. */
  readonly loopReleased: boolean;
  /** When its Delay In began, as if it had never been paused or moved. */
  readonly lifecycleStartTime: number;
  /** When its media stood at 0, likewise; null until it is heard or seen. */
  readonly mediaStartTime: number | null;
  /** The audio output that it started with, whatever the cue says by now. */
  readonly lockedAudioOutputDeviceId: string;
  /** What plays it on the standard engine. */
  readonly player: HTMLMediaElement | null;
}
