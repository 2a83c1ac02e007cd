import type { AsioProbe } from '../../bridge/requests/asio';
import type { AsioDriver } from '../../bridge/requests/audio-devices';
import type { AudioEngine, AudioProfile } from '../../morvane-core/settings/profiles';
import type { AudioDeviceOption } from './device-options';
import {
  type AudioSettings,
  channelsOf,
  listOf,
  NO_AUDIO_DEVICE,
  type Profile,
  type ProfileType,
} from './profiles';

/** How profiles are bound to ASIO drivers, and what drivers tell about themselves. */

const PREFIX = 'asio:';
const DRIVER = 'ASIO Driver';

export const isAsioDevice = ({ systemDeviceId }: Pick<Profile, 'systemDeviceId'>) =>
  systemDeviceId.startsWith(PREFIX);

/** The drivers that are there, and that of the profile. */
export function asioDriverOptions(
  drivers: readonly AsioDriver[],
  profile?: Profile,
): AudioDeviceOption[] {
  const options: AudioDeviceOption[] = [
    {
      deviceId: '',
      label: 'Select ASIO Driver',
      status: 'No Device',
      binding: { ...driverFields(''), status: NO_AUDIO_DEVICE, deviceAvailable: false },
    },
    ...drivers.map((driver, at) => {
      const name = driver.name.trim() || `${DRIVER} ${at + 1}`;
      const binding = {
        ...driverFields(name),
        nativeDeviceId: driver.clsid || String(driver.driverIndex || at),
        driverIndex: driver.driverIndex,
        clsid: driver.clsid,
        path: driver.path,
        status: 'Ready',
        deviceAvailable: true,
      };
      return { deviceId: PREFIX + name, label: name, status: 'Ready' as const, binding };
    }),
  ];
  if (!profile || !isAsioDevice(profile)) return options;
  const { systemDeviceId: deviceId, systemDevice: label } = profile;
  if (options.some((option) => option.deviceId === deviceId)) return options;
  const binding = { ...driverFields(label), status: 'Ready', deviceAvailable: true };
  return [...options, { deviceId, label, status: 'Offline', binding }];
}

/** Gives the profile this driver, or none, and drops what the driver before it told of itself. */
export function applyAsioDriverOptionToProfile(
  profile: AudioProfile,
  type: ProfileType,
  { deviceId, binding }: AudioDeviceOption,
): void {
  if (deviceId === '' || deviceId !== profile.systemDeviceId) {
    Object.assign(profile, { asioProbe: null, sampleRate: 0, [channelsOf[type]]: 0 });
  }
  const bufferSize = profile.requestedBufferSize || profile.bufferSize || 256;
  Object.assign(profile, binding, { bufferSize, requestedBufferSize: bufferSize });
}

/** Gives all profiles the devices that they had when the selected engine was left. */
export function normalizeAllAudioProfilesForEngine(audio: AudioSettings): void {
  for (const type of ['output', 'input'] as const) {
    const list = listOf[type];
    audio[list] = audio[list].map((profile) =>
      normalizeAudioProfileForEngine(profile, type, audio.engine),
    );
  }
}

/** The profile as it was when this engine was left, else without a device. */
function normalizeAudioProfileForEngine(
  profile: AudioProfile,
  type: ProfileType,
  engine: AudioEngine,
): AudioProfile {
  const isForAsio = profile.driverType === 'ASIO' || isAsioDevice(profile);
  if (isForAsio === (engine === 'asio')) return profile;
  const { underOtherEngine: before, ...now } = profile;
  const { id, name, isDefault } = now;
  // A mere look at the other engine leaves nothing behind.
  const isToKeep = now.systemDeviceId !== '' || !before;
  return {
    ...(before ?? { ...now, ...noDevice(type, engine) }),
    id,
    name,
    isDefault,
    ...(isToKeep && { underOtherEngine: now }),
  };
}

function noDevice(type: ProfileType, engine: AudioEngine): Partial<AudioProfile> {
  const endpoint = { driverType: 'Windows', endpointType: '', endpointName: '' } as const;
  return {
    ...driverFields(''),
    ...(engine === 'asio' ? { sampleRate: 0 } : endpoint),
    [channelsOf[type]]: 0,
    asioProbe: null,
    status: NO_AUDIO_DEVICE,
    deviceAvailable: false,
  };
}

/**
 * What a driver answered holds for each profile that has it. Told again, it leaves the rate alone:
 * the operator may have chosen another one since.
 */
export function applyAsioProbeToMatchingProfiles(
  audio: AudioSettings,
  driverName: string,
  probe: AsioProbe,
  told: 'first' | 'again' = 'first',
): void {
  for (const type of ['output', 'input'] as const) {
    const channels = type === 'output' ? probe.outputCount : probe.inputCount;
    for (const profile of audio[listOf[type]]) {
      if (profile.systemDeviceId !== PREFIX + driverName) continue;
      profile.asioProbe = { ...probe };
      if (!probe.ok) continue;
      if (told === 'first' || profile.sampleRate === 0) {
        profile.sampleRate = Math.round(probe.sampleRate || 48000);
      }
      const preferred = probe.bufferPreferred || probe.bufferSize;
      if (preferred) profile.driverPreferredBufferSize = preferred;
      if (channels) profile[channelsOf[type]] = channels;
    }
  }
}

export interface StatusLine {
  isReady: boolean;
  text: string;
  detail: string;
}

/** Whether the profile's driver can be used, as far as it was asked. */
export function asioStatus(
  profile: Profile,
  type: ProfileType,
  drivers: readonly AsioDriver[],
): StatusLine {
  const { asioProbe: probe, asioDriverName, systemDevice, systemDeviceId } = profile;
  if (systemDeviceId !== '' && probe?.ok === true) {
    const name = asioDriverName || systemDevice || String(probe.driverName || DRIVER);
    const [count, word] =
      type === 'output' ? [probe.outputCount, 'Outputs'] : [probe.inputCount, 'Inputs'];
    return {
      isReady: true,
      text: 'Ready',
      detail: `${DRIVER}: ${name} • ${Number(count) || profile[channelsOf[type]] || 0} ${word}`,
    };
  }
  if (systemDeviceId !== '') {
    return { isReady: false, text: 'Driver Error', detail: 'Unable to initialize ASIO driver' };
  }
  return drivers.length > 0
    ? { isReady: false, text: 'Driver Not Selected', detail: 'Choose an ASIO driver' }
    : {
        isReady: false,
        text: 'Driver Not Found',
        detail: 'Install the manufacturer ASIO driver',
      };
}

/** All that names a driver in a profile; an empty name takes it away. */
function driverFields(name: string): Partial<AudioProfile> {
  return {
    driverType: 'ASIO',
    systemDeviceId: name && PREFIX + name,
    systemDevice: name || NO_AUDIO_DEVICE,
    browserDeviceLabel: name,
    nativeDeviceId: '',
    nativeDeviceName: name,
    deviceName: name,
    asioDriverName: name,
    endpointType: DRIVER,
    endpointName: DRIVER,
  };
}
