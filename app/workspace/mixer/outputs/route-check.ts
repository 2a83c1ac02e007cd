import type { AudioDevice, NativeAudioCatalog } from '../../../bridge/requests/audio-devices';
import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { AudioProfile } from '../../../morvane-core/settings/profiles';
import {
  getAudioProfileByValue,
  resolveSavedAudioProfileReference,
} from '../../../morvane-core/sound/audio-profiles';
import { getNativeWasapiDeviceResolution } from '../../../morvane-core/sound/output-endpoint';
import { type Cue, getCueAudioInputValue, getCueAudioOutputValue } from '../../show-model';

type Profile = DeepReadonly<AudioProfile>;

export interface Profiles {
  outputProfiles: readonly Profile[];
  inputProfiles: readonly Profile[];
}

/** `unknown` until the machine's devices were read. */
export type Availability = 'not-configured' | 'unknown' | 'online' | 'offline';

export function getNativeOutputProfileAvailability(
  profile: Profile | undefined,
  live: NativeAudioCatalog | null,
): Availability {
  if (!profile) return 'not-configured';
  if (!live) return 'unknown';
  if (profile.driverType === 'ASIO') {
    const names = [profile.asioDriverName, profile.systemDevice];
    return live.asioDrivers.some(({ name }) => names.includes(name)) ? 'online' : 'offline';
  }
  return isLive(profile, live.wasapi.playbackDevices) ? 'online' : 'offline';
}

/**
 * What is wrong with the devices that an Audio cue names, for the operator; empty when nothing is.
 * It is a warning: the cue keeps its devices, and plays if it can.
 */
export function getCueAudioRoutingHealth(
  cue: Cue,
  { outputProfiles, inputProfiles }: Profiles,
  live: NativeAudioCatalog | null,
): string {
  if (cue.type !== 'Audio') return '';
  const issues: string[] = [];
  const output = getCueAudioOutputValue(cue);
  const saved = resolveSavedAudioProfileReference(outputProfiles, output);
  if (saved.state === 'missing') {
    issues.push('Audio output profile not found');
  } else if (saved.state === 'resolved') {
    const { profile } = saved;
    if (getNativeOutputProfileAvailability(profile, live) === 'offline') {
      issues.push('Assigned audio output is offline');
    }
    if (isFallback(cue, profile.id)) issues.push(`Output routing changed to ${profile.name}`);
  }

  const input = getCueAudioInputValue(cue);
  if (input !== 'default') {
    const profile = getAudioProfileByValue(inputProfiles, 'input', input);
    if (!profile || profile.isDefault) issues.push('Input routing changed to Default');
    else if (!isInputLive(profile, live)) issues.push('Input device unavailable');
  }
  return issues.join(' / ');
}

/** Whether the cue came to this output because the one that it had was missing. */
function isFallback({ routing }: Cue, profileId: string): boolean {
  const { persisted, fromProfileId = '', toProfileId } = routing?.outputProfileFallback ?? {};
  return (
    persisted === true &&
    fromProfileId !== '' &&
    fromProfileId !== toProfileId &&
    toProfileId === profileId
  );
}

/**
 * Whether an input can be heard. Until the machine's devices were read, it counts as one that can.
 */
export function isInputLive(profile: Profile, live: NativeAudioCatalog | null): boolean {
  return !live || isLive(profile, live.wasapi.recordingDevices);
}

/** The system's own choice is always there. */
function isLive(profile: Profile, devices: readonly AudioDevice[]): boolean {
  if (profile.systemDeviceId === 'default') return true;
  return getNativeWasapiDeviceResolution(profile.id, [profile], devices).matchedCatalogLabel !== '';
}
