import { AUDIO_ENGINE, sanitizeProfiles } from '../settings/audio-profiles';
import { defaultVideoZone } from '../settings/defaults';
import type { MidiControl, SettingsDocument } from '../settings/document';
import { sanitizeMidiProfiles, singleMidiDevice } from '../settings/midi-profiles';
import { sanitizeNetworkProfiles } from '../settings/network-profiles';
import type { AudioEngine } from '../settings/profiles';
import { isRecord, listOf, recordOf, textOf } from '../settings/stored-values';
import { sanitizeVideoOutputs } from '../settings/video-profiles';
import { clampMasterDb } from '../sound/levels';
import { parseVideoProfileResolution } from '../video/video-routes';

/** The devices, networks and the master level that belong to a show and travel in its file. */
export interface ProjectSettings {
  audio: Pick<SettingsDocument['audio'], 'outputProfiles' | 'inputProfiles'> & {
    engine: AudioEngine;
    masterDb: number;
  };
  video: Pick<SettingsDocument['video'], 'outputProfiles'>;
  network: SettingsDocument['network'];
  control: { midi: Required<Pick<MidiControl, 'activeProfileId' | 'profiles'>> };
}

/**
 * Reads what belongs to a show, from its file or from the settings; what is missing gets its
 * defaults.
 */
export function readProjectSettings(stored: unknown): ProjectSettings {
  const [audio, video, network, control] = ['audio', 'video', 'network', 'control'].map((section) =>
    recordOf(recordOf(stored)[section]),
  );
  return {
    audio: {
      engine: AUDIO_ENGINE.read(audio?.engine),
      masterDb: clampMasterDb(audio?.masterDb),
      outputProfiles: sanitizeProfiles(recordsOf(audio?.outputProfiles), 'output'),
      inputProfiles: sanitizeProfiles(recordsOf(audio?.inputProfiles), 'input'),
    },
    video: {
      outputProfiles: sanitizeVideoOutputs(recordsOf(video?.outputProfiles, [{}]).map(withZones)),
    },
    network: { profiles: sanitizeNetworkProfiles(recordsOf(network?.profiles)) },
    control: { midi: readMidi(control?.midi) },
  };
}

/**
 * What the show file holds of these settings, wherever its version keeps them; null when it holds
 * nothing.
 */
export function extractProjectSettingsFromShowObject(show: unknown): object | null {
  const { projectSettings, settings, project } = recordOf(show);
  const places = [
    projectSettings,
    recordOf(settings).projectSettings,
    recordOf(project).projectSettings,
    recordOf(project).settings,
  ];
  return places.find(isRecord) ?? null;
}

function recordsOf(list: unknown, fallback: object[] = []): object[] {
  const records = listOf(list, Number.POSITIVE_INFINITY).filter(isRecord);
  return records.length > 0 ? records : fallback;
}

/** An output has at least one zone, and a zone fills its output where it doesn't say more. */
function withZones(output: object): object {
  const { resolution, zones } = recordOf(output);
  const { width, height } = parseVideoProfileResolution(textOf(resolution));
  return {
    ...output,
    zones: recordsOf(zones, [{}]).map((zone, at) => ({
      ...defaultVideoZone(at, width, height),
      ...zone,
    })),
  };
}

function readMidi(stored: unknown): ProjectSettings['control']['midi'] {
  const midi = recordOf(stored);
  const profiles = sanitizeMidiProfiles(recordsOf(midi.profiles, [singleMidiDevice(midi)]));
  const wanted = textOf(midi.activeProfileId);
  const active = profiles.find(({ id }) => id === wanted) ?? profiles[0];
  return { activeProfileId: active?.id ?? '', profiles };
}
