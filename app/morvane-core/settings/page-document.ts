import { readProjectSettings } from '../shows/project-profiles';
import type { MidiControl, SettingsDocument } from './document';
import type { AudioProfile } from './profiles';
import { sanitize } from './sanitize';

/** The settings as the settings window shows them: MIDI devices are profiles there, however old. */
export interface PageDocument extends SettingsDocument {
  control: SettingsDocument['control'] & {
    midi: Required<Pick<MidiControl, 'activeProfileId' | 'profiles'>>;
  };
}

export function pageDocument(stored: unknown): PageDocument {
  const document = sanitize(stored);
  const { audio, video, network, control } = readProjectSettings(document);
  return {
    ...document,
    audio: {
      ...document.audio,
      ...audio,
      outputProfiles: audio.outputProfiles.map(withoutDeviceState),
      inputProfiles: audio.inputProfiles.map(withoutDeviceState),
    },
    video: { ...document.video, ...video },
    network,
    control: { ...document.control, ...control },
  };
}

/**
 * Whether a device is there is found out where it is to play. Stored, it would still be called
 * offline in the theatre when the profile was made at home.
 */
function withoutDeviceState(profile: AudioProfile): AudioProfile {
  const hasDevice = profile.systemDeviceId !== '';
  return { ...profile, status: hasDevice ? 'Ready' : 'No Device', deviceAvailable: hasDevice };
}
