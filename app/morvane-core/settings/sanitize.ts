/*
 * Turns stored settings of any shape into a complete, current document. Old forms are rewritten
 * first, then gaps are filled from the defaults, and then the values are read: those described in
 * `PLAIN_SETTINGS` through `readValues`, and profiles, MIDI, shortcuts and the audio level by
 * functions of their own. Nothing is written back into the input.
 */
import type { AnyRecord } from '../../bridge/request';
import { ensure, forEachAction } from '../control/shortcuts';
import { clampMasterDb, readDb } from '../sound/levels';
import { AUDIO_ENGINE, sanitizeProfiles } from './audio-profiles';
import { defaultSettings } from './defaults';
import { SETTINGS_VERSION, type SettingsDocument } from './document';
import { readValues, type ValuesOf } from './kinds';
import { mergeSettings, type Unchecked } from './merge';
import { sanitizeMidiProfiles } from './midi-profiles';
import { sanitizeNetworkProfiles } from './network-profiles';
import { PLAIN_SETTINGS } from './plain-settings';
import { recordOf, textOf } from './stored-values';
import { sanitizeVideoOutputs } from './video-profiles';

type Stored = Unchecked<SettingsDocument>;

/**
 * Makes a whole document of whatever was stored: gaps get their defaults, and so does what the
 * operator could not have set. Running it again on its own result changes nothing.
 */
export function sanitize(settings: unknown, defaultProjectFolder?: string): SettingsDocument {
  const defaults = defaultSettings(defaultProjectFolder);
  // Old forms have to be rewritten before the merge, which expects sections named and built as
  // they are today.
  const stored = mergeSettings(defaults, fromOlderVersions(settings));
  const plain = readValues(PLAIN_SETTINGS, stored);
  // The sections after `...plain` replace its versions, so they must stay below it. Shortcuts are
  // read from the raw settings and not from the merged ones, as `ensure` completes them itself.
  return {
    schemaVersion: SETTINGS_VERSION,
    startup: stored.startup,
    ...plain,
    shortcuts: sanitizeShortcuts(recordOf(settings).shortcuts),
    network: { profiles: sanitizeNetworkProfiles(stored.network.profiles) },
    control: { ...plain.control, midi: sanitizeMidi(stored.control.midi) },
    audio: sanitizeAudio(stored.audio, plain.audio),
    video: { ...plain.video, outputProfiles: sanitizeVideoOutputs(stored.video.outputProfiles) },
  };
}

/** What older versions stored, as it is stored today. */
function fromOlderVersions(settings: unknown): AnyRecord {
  // Each level passes through `recordOf`, so a section stored as text or as a list counts as
  // empty. The copies made below leave the caller's object as it was.
  const stored = recordOf(settings);
  const { preview: _, ...playback } = recordOf(stored.playback);
  const video = recordOf(stored.video);
  const testPattern = recordOf(video.testPattern);
  // A missing pattern becomes empty text here, which is no gap to the merge; reading the plain
  // values then has to replace it.
  const pattern = textOf(testPattern.pattern).replace(/^Morvane /, 'Tavolen ');
  return {
    ...stored,
    playback,
    video: { ...video, testPattern: { ...testPattern, pattern } },
  };
}

function sanitizeShortcuts(shortcuts: unknown) {
  const { midiInputId, midiInputName, keyboard, midi } = ensure({ shortcuts });
  // Only lengths are limited here: `ensure` has to deliver text for each action, or `slice` would
  // throw.
  return {
    midiInputId: midiInputId.slice(0, 240),
    midiInputName: midiInputName.slice(0, 240),
    keyboard: { ...keyboard, ...forEachAction((action) => keyboard[action].slice(0, 80)) },
    midi,
  };
}

/**
 * The two optional keys are left out when missing, not set to undefined. Without `profiles` the
 * single input and output still describe the device in use.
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

function sanitizeAudio(
  { masterDb, ...audio }: Stored['audio'],
  plain: ValuesOf<typeof PLAIN_SETTINGS.audio>,
) {
  // Later entries win: the plain values replace the stored ones, and the lists and the engine
  // replace both. `masterDb` was taken out of `audio`, so an unreadable level isn't carried along
  // by the first spread.
  return {
    ...audio,
    ...plain,
    outputProfiles: sanitizeProfiles(audio.outputProfiles, 'output'),
    inputProfiles: sanitizeProfiles(audio.inputProfiles, 'input'),
    engine: AUDIO_ENGINE.read(audio.engine),
    ...(readDb(masterDb) !== undefined && { masterDb: clampMasterDb(masterDb) }),
  };
}
