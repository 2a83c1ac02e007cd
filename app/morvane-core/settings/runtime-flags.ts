/*
 * Flattens the nested settings document into one record of plain values, so that running parts
 * need not know where each setting is kept. Nearly all fields are copied as they stand; the MIDI
 * flag is worked out from the profiles that `midiProfiles` gives. The record is a snapshot: after
 * a change of settings it has to be built again.
 */
import type { DeepReadonly } from '../deep-readonly';
import type { MidiControl, SettingsDocument } from './document';
import { singleMidiDevice } from './midi-profiles';
import type { MidiProfile } from './profiles';

/** What running parts ask of the settings all the time. */
export interface RuntimeFlags {
  readonly stopCuesOnProjectClose: boolean;
  readonly stopCuesOnExit: boolean;
  readonly enableMasterVuMeter: boolean;
  /**
   * Types that are looked up in the document follow it when a choice is added there.
   */
  readonly audioEngine: SettingsDocument['audio']['engine'];
  readonly waveformCache: boolean;
  readonly videoCache: boolean;
  readonly thumbnailCache: boolean;
  readonly maxCacheSizeMb: number;
  readonly backgroundProcessing: boolean;
  /**
   * The three OSC flags are copied separately. Receiving can be true while OSC as a whole is off,
   * so whoever needs both has to ask for both.
   */
  readonly oscControlEnabled: boolean;
  readonly oscReceiveEnabled: boolean;
  readonly oscSendEnabled: boolean;
  /** Some MIDI profile is on and receives. */
  readonly midiControlEnabled: boolean;
  /**
   * Source and frame rate are filled in even while timecode is off.
   */
  readonly timecodeEnabled: boolean;
  readonly timecodeSource: SettingsDocument['control']['timecode']['source'];
  readonly timecodeFrameRate: SettingsDocument['control']['timecode']['frameRate'];
  readonly remoteControlEnabled: boolean;
  readonly externalTriggersEnabled: boolean;
  readonly debugMessages: boolean;
}

/**
 * Expects a complete document: a missing group such as `performance.cache` would throw here.
 */
export function runtimeFlags(settings: DeepReadonly<SettingsDocument>): RuntimeFlags {
  const { playback, audio, performance, control, advanced } = settings;
  return {
    stopCuesOnProjectClose: playback.stopCuesOnProjectClose,
    stopCuesOnExit: playback.stopCuesOnExit,
    enableMasterVuMeter: audio.monitoring.enableMasterVuMeter,
    audioEngine: audio.engine,
    waveformCache: performance.cache.waveformCache,
    videoCache: performance.cache.videoCache,
    thumbnailCache: performance.cache.thumbnailCache,
    maxCacheSizeMb: performance.cache.maxCacheSizeMb,
    backgroundProcessing: performance.processing.backgroundProcessing,
    oscControlEnabled: control.osc.enabled,
    oscReceiveEnabled: control.osc.receive,
    oscSendEnabled: control.osc.send,
    midiControlEnabled: midiProfiles(control.midi).some(
      ({ enabled, receive }) => enabled && receive,
    ),
    timecodeEnabled: control.timecode.enabled,
    timecodeSource: control.timecode.source,
    timecodeFrameRate: control.timecode.frameRate,
    remoteControlEnabled: control.remote.enabled,
    externalTriggersEnabled: control.externalTriggers.enabled,
    debugMessages: advanced.developer.debugMessages,
  };
}

/** The MIDI devices in use, never none. */
export function midiProfiles(midi: DeepReadonly<MidiControl>): readonly Readonly<MidiProfile>[] {
  // An empty list counts like a missing one. In both cases a single profile is made from the MIDI
  // settings themselves, so callers can rely on a first entry.
  return midi.profiles?.length ? midi.profiles : [singleMidiDevice(midi)];
}
