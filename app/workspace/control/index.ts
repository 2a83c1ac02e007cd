import type { TimecodeFrameRate } from '../../morvane-core/timecode';
import type { ActiveCue } from '../playback';
import type { Needs } from '../services';
import type { Cue } from '../show-model';
import { handleShortcutKeydown } from './keyboard-shortcuts';
import { createRuntimeNativeMidiAuthority } from './midi-inputs';
import { createMidiShortcuts } from './midi-shortcuts';

/** What reaches the show from outside, and what outside hears of it. */
export interface Control {
  /** Tells OSC peers and everybody who listens; `name` is like "cue.started". Never throws. */
  emit(name: string, payload: Record<string, unknown>): void;
  /** The same about a cue, with what peers know it by. */
  emitCue(name: string, cue: Cue, more?: Record<string, unknown>): void;
  /** Calls with every event. Returns the end of it. */
  onEvent(listener: (event: LogicEvent) => void): () => void;

  /** Runs a Timecode cue. Rejects with what is wrong; its end is reported to playback. */
  startTimecodeCue(active: ActiveCue): Promise<void>;
  setTimecodePaused(active: ActiveCue, paused: boolean): Promise<void>;
  /** Moves a running Timecode cue to a frame of its range. Resolves with the one that it reports. */
  seekTimecode(active: ActiveCue, frame: number): Promise<number>;
  stopTimecode(active: ActiveCue): Promise<void>;
  /** Where a running Timecode cue stands; null for any other cue. */
  getTimecode(active: ActiveCue): TimecodePosition | null;

  /** Starts or stops what the settings say: the internal timecode clock, and the MIDI inputs. */
  configureControlTimecodeRuntime(): void;
  setupShortcutMidiRuntime(): void;
  /** Lets the clock triggers of a new show start cues in this very second. */
  resetAutomationClockTriggerState(): void;

  /** Runs the shortcut or hot cue of a key, and keeps the key from anybody else. */
  handleShortcutKeydown(event: KeyboardEvent): void;
  /** From now on follows OSC commands. */
  bindNetworkOscBridge(): void;
}

export interface LogicEvent {
  name: string;
  payload: Record<string, unknown>;
  /** When it happened, by the page's clock. */
  at: number;
}

export interface TimecodePosition {
  source: 'internal' | 'mtc' | 'ltc';
  frameRate: TimecodeFrameRate;
  frame: number;
  fromFrame: number;
  toFrame: number;
}

/** Not built yet: timecode, the clock, hot cues and OSC. */
export function createControl(
  services: Needs<'bridge' | 'clock' | 'settings' | 'show' | 'playback' | 'cueList'>,
): Control {
  const nothing = () => {};
  const done = async () => {};
  const listeners = new Set<(event: LogicEvent) => void>();
  const midiInputs = createRuntimeNativeMidiAuthority(services);

  function emit(name: string, payload: Record<string, unknown>): void {
    const event = { name, payload, at: services.clock.now() };
    for (const listener of listeners) {
      try {
        listener(event);
      } catch (error) {
        console.warn(`A listener of ${name} failed`, error);
      }
    }
  }

  return {
    emit,
    emitCue: (name, { id, number, name: cueName, type }, more) =>
      emit(name, { id, number, name: cueName, type, ...more }),
    onEvent(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    startTimecodeCue: async () => {
      throw new Error('Timecode is not available yet.');
    },
    setTimecodePaused: done,
    seekTimecode: async (_active, frame) => frame,
    stopTimecode: done,
    getTimecode: () => null,
    configureControlTimecodeRuntime: nothing,
    setupShortcutMidiRuntime: createMidiShortcuts(services, midiInputs),
    resetAutomationClockTriggerState: nothing,
    handleShortcutKeydown: (event) => handleShortcutKeydown(services, event),
    bindNetworkOscBridge: nothing,
  };
}
