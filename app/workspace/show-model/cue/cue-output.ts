import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { SettingsDocument } from '../../../morvane-core/settings/document';
import { getDefaultAudioProfile } from '../../../morvane-core/sound/audio-profiles';
import type { Cue } from './cue';

/** The audio output that the cue starts on: its own, else what the settings say. */
export function getCueAudioOutput(
  cue: Cue,
  { cueDefaults, audio }: DeepReadonly<Pick<SettingsDocument, 'cueDefaults' | 'audio'>>,
): string {
  return (
    cue.routing?.outputDeviceId ||
    cue.audioOutput ||
    cueDefaults.routing.audioOutput ||
    getDefaultAudioProfile(audio.outputProfiles)?.systemDeviceId ||
    ''
  );
}

/** The output that the cue names, as it stores it: a profile's id, or "default". */
export function getCueAudioOutputValue({ routing, audioOutput }: Cue): string {
  return routing?.outputDeviceId || audioOutput || 'default';
}

export function getCueAudioInputValue({ routing, routingInputDeviceId }: Cue): string {
  return routing?.inputDeviceId || routingInputDeviceId || 'default';
}
