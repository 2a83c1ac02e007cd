import { defaultAudioProfile } from './defaults';
import { choice } from './kinds';
import { MOST_PROFILES, withOneDefault } from './profile-list';
import type { AudioEngine, AudioProfile } from './profiles';
import { choiceOf, listOf, recordOf, sizeOf, textOf } from './stored-values';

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
  const known = listOf(profile.legacyDeviceIds, Infinity).map((one) => textOf(one));
  return { ...profile, legacyDeviceIds: [...new Set([...known, id])] };
}

/**
 * Reads what the operator sets. What devices and engines told of themselves stays as it is, but not
 * whether they were there: stored at home, the theatre's interface would be called offline for good.
 */
function cleanProfile(value: unknown, type: ProfileType, at: number): AudioProfile {
  const stored = recordOf(value);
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
  };
}
