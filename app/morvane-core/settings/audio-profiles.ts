import { defaultAudioProfile } from './defaults';
import { readerOfFields, readerOfList, readNumber, readRecord, readText } from './field-readers';
import { choice } from './kinds';
import { MOST_PROFILES, withOneDefault } from './profile-list';
import type { AudioEngine, AudioProfile } from './profiles';
import { choiceOf, isRecord, listOf, recordOf, sizeOf, textOf } from './stored-values';

type ProfileType = 'output' | 'input';

/** What an audio profile can have. The settings window offers just these: others wouldn't be kept. */
export const SAMPLE_RATES = [44100, 48000, 88200, 96000] as const;
export const BUFFER_SIZES = [64, 128, 256, 512, 1024] as const;

/** "standard" comes from older settings alone, and isn't offered. */
export const AUDIO_ENGINE = choice<AudioEngine>('wasapi-shared', [
  ['wasapi-shared', 'Native WASAPI'],
  ['asio', 'Native ASIO'],
  ['standard', 'Standard'],
]);

/** The audio profiles of a stored list, never none. */
export function sanitizeProfiles(list: unknown, type: ProfileType): AudioProfile[] {
  const fallback = defaultAudioProfile(type);
  const stored = listOf(list, MOST_PROFILES);
  const profiles = (stored.length > 0 ? stored : [fallback]).map((profile, at) =>
    cleanProfile(profile, type, at),
  );
  return withOneDefault(profiles, fallback.id).map((profile, at) => {
    const formerId = textOf(recordOf(stored[at]).id);
    const isRenamed = profile.isDefault && !['', profile.id].includes(formerId);
    return isRenamed ? withFormerId(profile, formerId) : profile;
  });
}

/** Cues may name the default output by the id that it had before it was the default. */
function withFormerId(profile: AudioProfile, id: string): AudioProfile {
  return { ...profile, legacyDeviceIds: [...new Set([...(profile.legacyDeviceIds ?? []), id])] };
}

/** What devices and engines told of themselves, and what cues of older shows call the profile. */
const readDeviceFacts = readerOfFields<AudioProfile>({
  nativeDeviceId: readText,
  nativeDeviceName: readText,
  deviceName: readText,
  browserDeviceId: readText,
  browserDeviceLabel: readText,
  endpointType: readText,
  endpointName: readText,
  professionalName: readText,
  label: readText,
  legacyDeviceId: readText,
  previousDeviceId: readText,
  legacyDeviceIds: readerOfList(readText),
  asioDriverName: readText,
  clsid: readText,
  driverIndex: readNumber,
  path: readText,
  asioProbe: readRecord,
  requestedSampleRate: readNumber,
  requestedBufferSize: readNumber,
  actualSampleRate: readNumber,
  actualBufferSize: readNumber,
  outputLatencyMs: readNumber,
  outputLatency: readNumber,
  latencyMs: readNumber,
  latency: readNumber,
  driverPreferredBufferSize: readNumber,
  bitsPerSample: readNumber,
  playbackFormatProfile: readRecord,
  pendingConfiguration: readRecord,
  lastConfigurationRequest: readRecord,
  lastConfigurationResult: readRecord,
  configuredAt: readText,
});

/**
 * Reads a profile. Whether its device was there isn't kept: stored at home, the theatre's interface
 * would be called offline for good.
 */
function cleanProfile(value: unknown, type: ProfileType, at: number): AudioProfile {
  const { underOtherEngine: before, ...stored } = readDeviceFacts(value) ?? {};
  const fallback = defaultAudioProfile(type);
  const profile = { ...fallback, ...stored };
  const word = type === 'output' ? 'Output' : 'Input';
  const channels = `${type}Channels` as const;
  const systemDevice = textOf(profile.systemDevice, fallback.systemDevice);
  const systemDeviceId = textOf(
    profile.systemDeviceId,
    systemDevice.includes('Default') ? 'default' : '',
  );
  const isGone = systemDevice === 'No Device' || systemDevice.includes('Not Found');
  const hasNone = isGone || (systemDeviceId === '' && profile.status === 'No Device');
  return {
    ...profile,
    id: textOf(stored.id, `${type}-${at}`),
    name: textOf(profile.name, at === 0 ? 'Default' : `${word} ${at}`, 60),
    driverType: choiceOf(profile.driverType, ['Windows', 'ASIO'], 'Windows'),
    systemDevice,
    systemDeviceId,
    sampleRate: choiceOf(profile.sampleRate, SAMPLE_RATES, 48000),
    bufferSize: choiceOf(profile.bufferSize, BUFFER_SIZES, 256),
    [channels]: sizeOf(profile[channels], 2, 1, 128),
    isDefault: Boolean(profile.isDefault),
    status: hasNone ? 'No Device' : 'Ready',
    deviceAvailable: !hasNone,
    ...(isRecord(before) && {
      underOtherEngine: cleanProfile({ ...before, underOtherEngine: null }, type, at),
    }),
  };
}
