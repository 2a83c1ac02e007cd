import type { DeepReadonly } from '../../../morvane-core/deep-readonly';
import type { AudioProfile, VideoOutputProfile } from '../../../morvane-core/settings/profiles';
import {
  getAudioProfileLabel,
  getAudioRouteDeviceOptions,
  hasOwnDevice,
  resolveSavedAudioProfileReference,
} from '../../../morvane-core/sound/audio-profiles';
import { isVideoOutputGone } from '../../../morvane-core/video/video-routes';
import type { Choice } from '../editing/field';

/** What the lists of the Routing tab offer. */

type Profile = DeepReadonly<AudioProfile>;

/** The outputs, and the one that the cue names when it has gone, so that the list can show it. */
export function getVideoOutputChoices(
  outputs: readonly DeepReadonly<VideoOutputProfile>[],
  route = '',
): Choice[] {
  if (outputs.length === 0) return [{ value: '', text: 'No Video Profile' }];
  const isGone = isVideoOutputGone(outputs, route);
  return [
    ...(isGone ? [{ value: route, text: 'Select Video Output', isGone }] : []),
    ...outputs.map(({ id, name, display }, at) => ({
      value: id || name,
      text: name || display || `Video Output ${at + 1}`,
    })),
  ];
}

/** The outputs with a device of their own, and the one that the cue has. */
export function getAudioOutputChoices(
  outputs: readonly Profile[],
  reference: string,
  isOffline: (profile: Profile) => boolean,
): Choice[] {
  const saved = resolveSavedAudioProfileReference(outputs, reference);
  const assigned = saved.state === 'resolved' ? saved.profile : undefined;
  const offered = outputs.filter(
    (profile) => profile.id !== 'default' && (profile === assigned || hasOwnDevice(profile)),
  );
  const none = 'Select Audio Output';
  return [
    // A missing output stays in the list, so that "none" can be chosen in its place.
    ...(saved.state === 'missing' ? [{ value: saved.reference, text: none, isGone: true }] : []),
    { value: 'default', text: none },
    ...offered.map((profile, at) => {
      // The settings remember whether the device was there; whether it is there now, the machine
      // knows.
      const present = { ...profile, status: 'Ready', deviceAvailable: true };
      const label = getAudioProfileLabel(present, 'output', at + 1);
      return { value: profile.id, text: isOffline(profile) ? `${label} (Offline)` : label };
    }),
  ];
}

export function getInputDeviceChoices(inputs: readonly Profile[]): Choice[] {
  const devices = getAudioRouteDeviceOptions(inputs, 'input');
  return [
    { value: 'default', text: 'Default' },
    ...devices.map(({ value, label }) => ({ value, text: label })),
  ];
}

/** The stereo pairs of so many channels, then each channel by itself. */
export function buildAudioChannelOptions(count: number): Choice[] {
  const channels = Array.from({ length: Math.max(2, Math.floor(count) || 2) }, (_, at) => at + 1);
  const pairs = channels.filter((channel) => channel % 2 === 1 && channel < channels.length);
  return [
    ...pairs.map((first) => ({
      value: `stereo-${first}-${first + 1}`,
      text: `Stereo ${first}–${first + 1}`,
    })),
    ...channels.map((channel) => ({ value: `input-${channel}`, text: `Input ${channel}` })),
  ];
}
