import type { KeyHolder } from '../../morvane-core/control/key-holder';
import type { AssignedControl } from '../../morvane-core/control/read-control';
import type { TimecodeFrameRate, TimecodeSource } from '../../morvane-core/control/timecode';
import type { ActiveCue } from '../playback';
import type { Cue } from '../show-model';
import type { MorvaneLogic } from './logic/engine';

export { createMorvaneLogic, type LogicEvent } from './logic/engine';

/** What reaches the show from outside, and what outside hears of it. */
export interface Control extends TimecodeCues, MidiLearn, HotKeys {
  /** Tells OSC peers and everybody who listens; `name` is like "cue.started". Never throws. */
  emit(name: string, payload: Record<string, unknown>): void;
  /** As `emit`, of a cue, with what peers know it by. */
  emitCue(name: string, cue: Cue, more?: Record<string, unknown>): void;
  /** Records all that was told, and calls those who listen. */
  readonly logic: MorvaneLogic;
  /** Whether the settings let what comes from there ("osc", "midi" and so on) act on the show. */
  externalTriggerAllowed(source?: string): boolean;
  /** The time that the page itself keeps, in seconds. No cue goes by it. */
  getControlTimecode(): number;

  /** The cues that a key, a pad, an OSC message, a time of day or a timecode starts, in no order. */
  getTriggeredCues(): readonly Cue[];
  /**
   * These cues have left the show. Answers the others that have one of their triggers switched off, as
   * copies do, in the order of the show; not for a trigger that some cue still has switched on.
   */
  findSwitchedOff(gone: readonly Cue[]): readonly Cue[];

  /** Start or stop what the settings say: the time that the page keeps, and the MIDI inputs. */
  configureControlTimecodeRuntime(): void;
  setupShortcutMidiRuntime(): void;
  /** Says in the log which MIDI devices cues wait for in vain. */
  tellMissingPads(): Promise<void>;
  /** From now on cues start at the times of day that they name. */
  startClockTriggers(): void;
  /** Lets the clock triggers of a new show start cues in this very second. */
  resetAutomationClockTriggerState(): void;

  /** Runs the shortcut or hot cue of a key, and keeps the key from anybody else. */
  handleShortcutKeydown(event: KeyboardEvent): void;
  /** From now on follows OSC commands. */
  bindNetworkOscBridge(): void;
}

/** Who has a key in this show. */
export interface HotKeys {
  /** What the key of these names does, if anything `besides` starting these cues. */
  whoHasKey(names: readonly string[], besides?: readonly Cue[]): KeyHolder<Cue> | undefined;
  /**
   * What a cue's key does in place of starting it; empty when it starts the cue or there is none.
   */
  getHotKeyFault(cue: Cue): string;
}

export interface MidiLearn {
  /**
   * Hands the next note or controller that the profile hears to `learn`, and to nobody else. Resolves
   * when it listens, with false when the profile has no input that can be heard.
   */
  learnMidi(
    profileId: string,
    learn: (control: AssignedControl) => void,
    ended: AbortSignal,
  ): Promise<boolean>;
  /** All that this control does: a shortcut, and cues in the order of the show. */
  whoHasControl(control: AssignedControl): readonly KeyHolder<Cue>[];
}

/** Runs Timecode cues, one at a time. */
export interface TimecodeCues {
  /** Looks whether a Timecode cue can run. Rejects with what is wrong, once the log has told it. */
  readyTimecodeCue(active: ActiveCue): Promise<void>;
  /**
   * Runs a Timecode cue, and ends the one that runs. It begins at this second of its range and goes by
   * playback's clock of the cue. Rejects like `readyTimecodeCue`; its end is reported to playback.
   */
  startTimecodeCue(active: ActiveCue, atSeconds: number): Promise<void>;
  /** Has the timecode stand still, or go on from where playback's clock of the cue is. */
  setTimecodePaused(active: ActiveCue, paused: boolean): Promise<void>;
  /** Playback has moved the cue: brings its timecode there, where it goes on unless it is paused. */
  followTimecodeMove(active: ActiveCue): Promise<void>;
  /** Moves a running Timecode cue to a frame of its range. Resolves with the one that it reports. */
  seekTimecode(active: ActiveCue, frame: number): Promise<number>;
  /** The operator holds a timecode's track: until the returned end it starts and ends no cues. */
  holdTimecode(active: ActiveCue): () => void;
  stopTimecode(active: ActiveCue): Promise<void>;
  /** Where a running Timecode cue stands; null for any other cue. */
  getTimecode(active: ActiveCue): TimecodePosition | null;
}

export interface TimecodePosition {
  source: TimecodeSource;
  frameRate: TimecodeFrameRate;
  frame: number;
  fromFrame: number;
  toFrame: number;
}
