import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import type { AudioProfile } from '../../morvane-core/settings/profiles';

/** The audio outputs and inputs that the operator sets up, apart from the devices behind them. */

export type ProfileType = 'output' | 'input';
export type Profile = DeepReadonly<AudioProfile>;
export type AudioSettings = SettingsDocument['audio'];

export const NO_AUDIO_DEVICE = 'No Device';

export const listOf = {
  output: 'outputProfiles',
  input: 'inputProfiles',
} as const satisfies Record<ProfileType, keyof AudioSettings>;

export const channelsOf = {
  output: 'outputChannels',
  input: 'inputChannels',
} as const satisfies Record<ProfileType, keyof AudioProfile>;

/** A profile that has no device yet. */
export function newProfile(
  type: ProfileType,
  id: string,
  others: readonly Profile[],
): AudioProfile {
  const number = others.filter(({ isDefault }) => !isDefault).length + 1;
  return {
    id,
    name: `${type === 'input' ? 'Input' : 'Output'} ${number}`,
    driverType: 'Windows',
    systemDevice: NO_AUDIO_DEVICE,
    systemDeviceId: '',
    sampleRate: 48000,
    bufferSize: 256,
    [channelsOf[type]]: 0,
    isDefault: false,
    status: NO_AUDIO_DEVICE,
    deviceAvailable: false,
  };
}

/** "PA - Desk → Speakers"; the name alone where it says as much. `position` is from 1. */
export function audioProfileDisplayName(
  profile: Profile,
  type: ProfileType,
  position: number,
): string {
  const name =
    spaced(profile.name) || `${type === 'input' ? 'Input' : 'Output'} ${Math.max(1, position)}`;
  const device = spaced(
    profile.systemDevice || profile.professionalName || profile.deviceName || '',
  );
  const says = (text: string) => text.toLowerCase();
  const isUnnamed =
    device === '' || device === NO_AUDIO_DEVICE || /^default( audio)? device$/i.test(device);
  const isNamed = says(name) === says(device) || says(name).endsWith(` - ${says(device)}`);
  return isUnnamed || isNamed ? name : inOrder(`${name} - ${device}`);
}

/**
 * Lets each part of "name - device → output" keep its place, also beside one that runs from the
 * right. Lists of choices take no markup, but these marks, which can't be seen.
 */
function inOrder(text: string): string {
  const runsFromRight = /[\p{Script=Arabic}\p{Script=Hebrew}]/u.test(text);
  return runsFromRight ? text.replace(/^| - | → /g, '\u200e$&\u200e') : text;
}

/** How many channels a device has that doesn't tell, guessed by its name. */
export function maxChannelsForDevice(name: string): number {
  const text = name.toLowerCase();
  const known = [
    ['dm3', 32],
    ['rubix44', 4],
    ['rubix 44', 4],
    ['focusrite', 8],
    ['usb audio interface', 16],
    ['128', 128],
  ] as const;
  return known.find(([part]) => text.includes(part))?.[1] ?? 2;
}

/** How long sound takes through an output, as the driver tells or its buffer lasts. */
export function formatProfileOutputLatency(profile: Profile): string {
  const probe = profile.asioProbe ?? {};
  const told = [profile, probe].flatMap((source) => [
    source.outputLatencyMs,
    source.outputLatency,
    source.latencyMs,
    source.latency,
  ]);
  const rate = profile.sampleRate || Number(probe.sampleRate) || 0;
  const frames = profile.bufferSize || profile.requestedBufferSize || 0;
  const milliseconds =
    told.map(Number).find((value) => value > 0 && Number.isFinite(value)) ??
    (rate > 0 && frames > 0 ? (frames / rate) * 1000 : 0);
  return milliseconds > 0 ? `${milliseconds.toFixed(1)} ms` : '';
}

const spaced = (text: string) => text.replace(/\s+/g, ' ').trim();
