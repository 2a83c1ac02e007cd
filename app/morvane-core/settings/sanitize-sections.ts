/*
 * Cleans the settings document section by section, one function for each. A function takes a
 * section whose groups are already there, spreads what was stored and then writes the checked
 * values over it, so the order within each object matters. Values go through the readers for
 * choices, numbers, sizes and text, which give a fallback instead of throwing; lists of profiles
 * go to their own sanitizers. The functions return new objects and share no state.
 */
import {
  defaultKeyboard,
  forEachAction,
  normalizeKeyboardAssignment,
  normalizeMidiAssignment,
} from '../control/shortcuts';
import { clampMasterDb, readDb } from '../sound/levels';
import { readAudioEngine, sanitizeProfiles } from './audio-profiles';
import type { SettingsDocument } from './document';
import type { Unchecked } from './merge';
import { sanitizeMidiProfiles } from './midi-profiles';
import { choiceOf, numberOf, sizeOf, textOf } from './stored-values';
import { sanitizeVideoOutputs } from './video-profiles';

/**
 * The groups can be taken apart by name, but each value in them may still be of a wrong type.
 */
type Stored = Unchecked<SettingsDocument>;

/**
 * `preview` is taken out so that the spread doesn't carry it on; other unknown keys stay.
 * `Boolean` goes by truthiness, so a stored 0 or null means off and 1 means on.
 */
export function sanitizePlayback({ preview: _, ...playback }: Stored['playback']) {
  return {
    ...playback,
    defaultPlaybackMode: choiceOf(
      playback.defaultPlaybackMode,
      ['play-once', 'loop', 'manual-stop'],
      'play-once',
    ),
    autoContinue: Boolean(playback.autoContinue),
    stopPreviousCue: Boolean(playback.stopPreviousCue),
    endOfCueAction: choiceOf(playback.endOfCueAction, ['stop', 'stay-at-end', 'rewind'], 'stop'),
    loopPlaylist: Boolean(playback.loopPlaylist),
    preloadNextCue: Boolean(playback.preloadNextCue),
    defaultGroupMode: choiceOf(playback.defaultGroupMode, ['all', 'playlist', 'random'], 'all'),
    allowMultipleRunningCues: Boolean(playback.allowMultipleRunningCues),
    stopCuesOnProjectClose: Boolean(playback.stopCuesOnProjectClose),
    stopCuesOnExit: Boolean(playback.stopCuesOnExit),
  };
}

export function sanitizeShortcuts({
  midiInputId,
  midiInputName,
  keyboard,
  midi,
}: Stored['shortcuts']) {
  // `??` gives the default key for null or a missing entry, while an empty string goes to the
  // normalizer as it is. The cut to 80 characters comes last, since normalizing may change the
  // length.
  const keyOf = (action: keyof typeof defaultKeyboard) =>
    normalizeKeyboardAssignment(keyboard[action] ?? defaultKeyboard[action]).slice(0, 80);
  // Entries under names that are no known action survive through the spreads, and the known ones
  // are overwritten. MIDI has no table of defaults here: a missing assignment reaches the
  // normalizer as undefined.
  return {
    midiInputId: textOf(midiInputId, '', 240),
    midiInputName: textOf(midiInputName, '', 240),
    keyboard: { ...keyboard, ...forEachAction(keyOf) },
    midi: { ...midi, ...forEachAction((action) => normalizeMidiAssignment(midi[action])) },
  };
}

/**
 * A `stopFade` of 0 is kept, because `numberOf` falls back to 0.5 just for what is no number; 5000
 * is cut to 3600. An empty name for an output gets the fallback, as `textOf` treats empty text as
 * missing.
 */
export function sanitizeCueDefaults({ fade, routing }: Stored['cueDefaults']) {
  return {
    fade: {
      ...fade,
      fadeIn: numberOf(fade.fadeIn, 0, 0, 3600),
      fadeOut: numberOf(fade.fadeOut, 0, 0, 3600),
      stopFade: numberOf(fade.stopFade, 0.5, 0, 3600),
    },
    routing: {
      ...routing,
      audioOutput: textOf(routing.audioOutput, 'default', 120),
      videoOutput: textOf(routing.videoOutput, 'Main Output', 120),
    },
  };
}

/**
 * The cache size uses `sizeOf`, where 0 counts as not chosen: 0 gives 1024, whereas 64 is raised
 * to 128 and 50000 is cut to 32768.
 */
export function sanitizePerformance({ cache, graphics, processing }: Stored['performance']) {
  return {
    cache: {
      ...cache,
      waveformCache: Boolean(cache.waveformCache),
      videoCache: Boolean(cache.videoCache),
      thumbnailCache: Boolean(cache.thumbnailCache),
      maxCacheSizeMb: sizeOf(cache.maxCacheSizeMb, 1024, 128, 32768),
    },
    graphics: {
      ...graphics,
      gpuAcceleration: Boolean(graphics.gpuAcceleration),
      hardwareDecoding: Boolean(graphics.hardwareDecoding),
    },
    processing: {
      ...processing,
      backgroundProcessing: Boolean(processing.backgroundProcessing),
    },
  };
}

/**
 * Unknown keys stay within a group, but an unknown group is dropped, as the result names its five
 * groups. Choices are compared as text: the number 25 becomes '25', while 'mtc' doesn't match
 * 'MTC' and gives 'Internal'. `armedOnly` comes out false whatever was stored.
 */
export function sanitizeControl({
  osc,
  midi,
  timecode,
  remote,
  externalTriggers,
}: Stored['control']): SettingsDocument['control'] {
  return {
    osc: {
      ...osc,
      enabled: Boolean(osc.enabled),
      receive: Boolean(osc.receive),
      send: Boolean(osc.send),
    },
    midi: sanitizeMidi(midi),
    timecode: {
      ...timecode,
      enabled: Boolean(timecode.enabled),
      source: choiceOf(timecode.source, ['Internal', 'MTC', 'LTC'], 'Internal'),
      frameRate: choiceOf(
        timecode.frameRate,
        ['23.976', '24', '25', '29.97df', '29.97', '30', '50', '59.94', '60'],
        '30',
      ),
      send: Boolean(timecode.send),
    },
    remote: {
      ...remote,
      enabled: Boolean(remote.enabled),
      mode: choiceOf(remote.mode, ['Local Only', 'Read Only', 'Full Control'], 'Local Only'),
    },
    externalTriggers: {
      ...externalTriggers,
      enabled: Boolean(externalTriggers.enabled),
      armedOnly: false,
    },
  };
}

/**
 * The two optional keys are added just when something was stored. A missing `profiles` has to stay
 * missing, because `midiProfiles` then builds one from the single device.
 */
function sanitizeMidi({ profiles, activeProfileId, ...midi }: Stored['control']['midi']) {
  return {
    ...midi,
    enabled: Boolean(midi.enabled),
    input: textOf(midi.input, 'None', 120),
    output: textOf(midi.output, 'None', 120),
    ...(activeProfileId !== undefined && { activeProfileId: textOf(activeProfileId) }),
    ...(profiles !== undefined && { profiles: sanitizeMidiProfiles(profiles) }),
  };
}

/**
 * The diagnostics are on unless exactly `false` is stored, so a missing value or null means on.
 * The other switches are the other way round and are off when missing.
 */
export function sanitizeAdvanced({
  logging,
  diagnostics,
  developer,
  maintenance,
}: Stored['advanced']) {
  return {
    logging: { ...logging, enableLogging: Boolean(logging.enableLogging) },
    diagnostics: {
      ...diagnostics,
      systemInformation: diagnostics.systemInformation !== false,
      audioDevices: diagnostics.audioDevices !== false,
      videoDevices: diagnostics.videoDevices !== false,
    },
    developer: {
      ...developer,
      developerMode: Boolean(developer.developerMode),
      debugMessages: Boolean(developer.debugMessages),
    },
    maintenance: {
      ...maintenance,
      resetSettings: Boolean(maintenance.resetSettings),
      restoreDefaults: Boolean(maintenance.restoreDefaults),
    },
  };
}

/**
 * `masterDb` is taken out first, or the spread would carry an unreadable level along. It comes
 * back clamped if it can be read; the comparison with undefined lets a level of 0 through.
 */
export function sanitizeAudio({ masterDb, ...audio }: Stored['audio']) {
  const { monitoring } = audio;
  return {
    ...audio,
    outputProfiles: sanitizeProfiles(audio.outputProfiles, 'output'),
    inputProfiles: sanitizeProfiles(audio.inputProfiles, 'input'),
    monitoring: {
      ...monitoring,
      enableMasterVuMeter: Boolean(monitoring.enableMasterVuMeter),
      showClippingIndicator: Boolean(monitoring.showClippingIndicator),
    },
    engine: readAudioEngine(audio.engine),
    ...(readDb(masterDb) !== undefined && { masterDb: clampMasterDb(masterDb) }),
  };
}

export function sanitizeVideo(video: Stored['video']) {
  const { renderingDevice, testPattern } = video;
  return {
    ...video,
    outputProfiles: sanitizeVideoOutputs(video.outputProfiles),
    renderingDevice: choiceOf(renderingDevice, ['automatic', 'high', 'power'], 'automatic'),
    // A test pattern that is shown now isn't to appear again at the next start.
    testPattern: { ...testPattern, enabled: false, pattern: testPatternOf(testPattern.pattern) },
  };
}

/**
 * The prefix is rewritten before the lookup, so the choices list one spelling of each pattern.
 * `textOf` comes first because `replace` needs a string; null turns into empty text, matches
 * nothing and gives the grid.
 */
function testPatternOf(stored: unknown) {
  return choiceOf(
    textOf(stored).replace(/^Morvane /, 'Tavolen '),
    [
      'Tavolen Grid',
      'Tavolen Crosshair',
      'Tavolen Color Bars',
      'Tavolen Grayscale',
      'Tavolen Black',
      'Tavolen White',
    ],
    'Tavolen Grid',
  );
}
