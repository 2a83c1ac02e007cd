import { readProjectSettings } from '../shows/project-profiles';
import type { MidiControl, SettingsDocument } from './document';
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
    audio: { ...document.audio, ...audio },
    video: { ...document.video, ...video },
    network,
    control: { ...document.control, ...control },
  };
}
