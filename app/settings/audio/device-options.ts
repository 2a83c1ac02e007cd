import type { AsioDriver, AudioDevice } from '../../bridge/requests/audio-devices';
import type { AudioEngine, AudioProfile } from '../../morvane-core/settings/profiles';
import { isOnDevice } from '../../morvane-core/sound/audio-profiles';
import { asioDriverOptions } from './asio-binding';
import { professionalAudioDeviceNameFromLabel } from './device-names';
import {
  channelsOf,
  maxChannelsForDevice,
  NO_AUDIO_DEVICE,
  type Profile,
  type ProfileType,
} from './profiles';

/** One entry of the list from which a profile gets its device. */
export interface AudioDeviceOption {
  /** What the profile stores as `systemDeviceId`; empty for what is no device. */
  deviceId: string;
  label: string;
  /** `Offline` is a device that some profile has and that isn't there now. */
  status: 'Ready' | 'Offline' | 'No Device' | 'Scanning';
  /** What a profile that gets this device stores. */
  binding: Partial<AudioProfile>;
}

/** The machine's devices as they were last looked up: each engine has its own. */
export type FoundDevices =
  | { kind: 'unknown' }
  | { kind: 'endpoints'; output: readonly AudioDevice[]; input: readonly AudioDevice[] }
  | { kind: 'drivers'; drivers: readonly AsioDriver[] };

interface Surroundings {
  engine: AudioEngine;
  /** All outputs, or all inputs. */
  profiles: readonly Profile[];
  found: FoundDevices;
}

/** The devices that a profile can have under the selected engine, and the one that it has. */
export function deviceOptions(
  type: ProfileType,
  profile: Profile | undefined,
  { engine, profiles, found }: Surroundings,
): AudioDeviceOption[] {
  if (engine === 'asio') {
    return found.kind === 'drivers' ? asioDriverOptions(found.drivers, profile) : [scanning];
  }
  if (found.kind !== 'endpoints') return [scanning];
  const present = endpointOptions(type, found[type]);
  const usesDefault = profile?.isDefault || profile?.systemDeviceId === 'default';
  return [
    noDevice(type),
    ...(usesDefault ? [defaultDevice(type, found[type])] : []),
    ...present,
    ...absentOptions(type, profiles, present),
  ];
}

/** The device of a profile among the options: by its id, or after it was plugged in anew by name. */
export function findDeviceOption(
  options: readonly AudioDeviceOption[],
  profile: Profile,
): AudioDeviceOption | undefined {
  if (profile.systemDeviceId === '') return undefined;
  const devices = options.filter(({ deviceId }) => deviceId !== '');
  return (
    devices.find(({ deviceId }) => deviceId === profile.systemDeviceId) ??
    devices.find(({ deviceId }) => deviceId === profile.nativeDeviceId) ??
    devices.find((device) => isCalledAsIn(profile, device))
  );
}

/** The profile has the system's own name of the device, or the one that this window shows. */
const isCalledAsIn = (profile: Profile, { label, binding }: AudioDeviceOption) =>
  [label, binding.nativeDeviceName ?? ''].some((name) => isOnDevice(profile, name));

/** For a new profile: the first device that none of the others has, else the first. */
export function pickAudioDeviceOptionForNewProfile(
  options: readonly AudioDeviceOption[],
  others: readonly Profile[],
): AudioDeviceOption | undefined {
  const devices = options.filter(({ deviceId }) => deviceId !== '' && deviceId !== 'default');
  const taken = new Set(others.map(({ systemDeviceId }) => systemDeviceId));
  return devices.find(({ deviceId }) => !taken.has(deviceId)) ?? devices[0];
}

const scanning: AudioDeviceOption = {
  deviceId: '',
  label: 'Scanning native devices...',
  status: 'Scanning',
  binding: {},
};

function noDevice(type: ProfileType): AudioDeviceOption {
  const label = 'Select Device';
  return {
    deviceId: '',
    label,
    status: 'No Device',
    binding: {
      ...deviceFields({}),
      systemDevice: label,
      [channelsOf[type]]: 0,
      status: NO_AUDIO_DEVICE,
      deviceAvailable: false,
    },
  };
}

/** Whatever the system plays on, or records from, at the moment. */
function defaultDevice(type: ProfileType, devices: readonly AudioDevice[]): AudioDeviceOption {
  const label = type === 'output' ? 'Default Audio Device' : 'Default Input Device';
  const device = devices.find(({ isDefault }) => isDefault);
  return {
    deviceId: 'default',
    label,
    status: device ? 'Ready' : 'Offline',
    binding: {
      ...deviceFields({ systemDeviceId: 'default', systemDevice: label }),
      status: 'Ready',
      deviceAvailable: true,
      [channelsOf[type]]: device?.channelCount || 2,
    },
  };
}

function endpointOptions(type: ProfileType, devices: readonly AudioDevice[]): AudioDeviceOption[] {
  return devices.flatMap((device) => {
    const name = [device.professionalName, device.name, device.deviceName, device.endpointName]
      .map((text) => text.trim())
      .find((text) => text !== '');
    if (device.id === '' || !name || /\bcommunications?\b/i.test(name)) return [];
    const label = professionalAudioDeviceNameFromLabel(name, device);
    const binding: Partial<AudioProfile> = {
      ...deviceFields({
        ...device,
        systemDeviceId: device.id,
        systemDevice: label,
        browserDeviceLabel: label,
        nativeDeviceId: device.id,
        nativeDeviceName: device.name,
        bitsPerSample: device.bitsPerSample || device.validBitsPerSample,
      }),
      sampleRate: device.sampleRate || 48000,
      [channelsOf[type]]: device.channelCount || maxChannelsForDevice(label),
      status: 'Ready',
      deviceAvailable: true,
    };
    return [{ deviceId: device.id, label, status: 'Ready' as const, binding }];
  });
}

/**
 * The profiles' devices that aren't there. One of the same name may be the device itself, plugged in
 * anew, unless another profile has it: then there are two of a kind.
 */
function absentOptions(
  type: ProfileType,
  profiles: readonly Profile[],
  present: readonly AudioDeviceOption[],
): AudioDeviceOption[] {
  const listed = [...present];
  const taken = present.filter(({ deviceId }) =>
    profiles.some(({ systemDeviceId }) => systemDeviceId === deviceId),
  );
  for (const profile of profiles) {
    const { systemDeviceId: deviceId, isDefault, driverType } = profile;
    const label =
      [profile.systemDevice, profile.browserDeviceLabel, profile.nativeDeviceName, profile.name]
        .map((text) => (text ?? '').trim())
        .find((text) => text !== '') ?? '';
    const hasNone = ['', 'default'].includes(deviceId) || ['', NO_AUDIO_DEVICE].includes(label);
    if (isDefault && deviceId === 'default') continue;
    if (hasNone || driverType === 'ASIO') continue;
    const isListed = listed.some(
      (one) => one.deviceId === deviceId || (isCalledAsIn(profile, one) && !taken.includes(one)),
    );
    if (isListed) continue;
    const binding = {
      ...deviceFields(profile),
      [channelsOf[type]]: profile[channelsOf[type]],
      status: 'Ready',
      deviceAvailable: true,
    };
    listed.push({ deviceId, label, status: 'Offline', binding });
  }
  return listed.slice(present.length);
}

/**
 * All fields by which a profile names its device, so that nothing of the device before it stays.
 */
function deviceFields(device: Partial<Profile>): Partial<AudioProfile> {
  return {
    systemDeviceId: device.systemDeviceId ?? '',
    systemDevice: device.systemDevice ?? '',
    browserDeviceLabel: device.browserDeviceLabel ?? '',
    nativeDeviceId: device.nativeDeviceId ?? '',
    nativeDeviceName: device.nativeDeviceName ?? '',
    endpointType: device.endpointType ?? '',
    endpointName: device.endpointName ?? '',
    deviceName: device.deviceName ?? '',
    bitsPerSample: device.bitsPerSample ?? 0,
  };
}

/** Whether the profile's device is there now. */
export function deviceState(
  options: readonly AudioDeviceOption[],
  profile: Profile,
): AudioDeviceOption['status'] {
  if (options.includes(scanning)) return 'Scanning';
  if (profile.systemDeviceId === '') return 'No Device';
  return findDeviceOption(options, profile)?.status ?? 'Offline';
}
