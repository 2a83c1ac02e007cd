import type { AsioDriverRequest } from '../../bridge/requests/asio';
import type { AudioEngine } from '../../bridge/requests/audio-authority';
import type { StreamStatus } from '../../bridge/requests/sound-stream';
import type { DeepReadonly } from '../deep-readonly';
import type { AudioProfile } from '../settings/profiles';

interface AudioConfigurationRequest extends AsioDriverRequest {
  engine: AudioEngine;
  profileId: string;
  systemDevice: string;
  systemDeviceId: string;
  nativeDeviceId: string;
  sampleRate: number;
  bufferSize: number;
}

/** What an engine runs with. */
export interface ActualConfiguration {
  ok: boolean;
  status: string;
  sampleRate: number;
  bufferSize: number;
  outputChannels: number;
  inputChannels: number;
  /** Seconds. */
  latency: number;
}

/** What a profile that says nothing gets. */
export const defaultConfiguration = { sampleRate: 48_000, bufferSize: 256 };

/** What an engine is asked for by this profile. */
export function buildAudioConfigurationRequestFromProfile(
  profile: DeepReadonly<AudioProfile>,
  engine: AudioEngine,
  forceReopen: boolean,
): AudioConfigurationRequest {
  const { asioProbe: probe } = profile;
  // The system's own choice has no driver's name.
  const device = profile.systemDeviceId === 'default' ? '' : profile.systemDevice || profile.name;
  const driver = (profile.asioDriverName || device).replace(/^asio:/i, '').trim();
  const driverIndex = Number(profile.driverIndex ?? probe?.driverIndex ?? Number.NaN);
  return {
    engine,
    profileId: profile.id,
    name: driver,
    driverName: driver,
    asioDriverName: driver,
    systemDevice: profile.systemDevice,
    systemDeviceId: profile.systemDeviceId,
    nativeDeviceId: profile.nativeDeviceId ?? '',
    clsid: profile.clsid || String(probe?.clsid ?? ''),
    sampleRate: sampleRateOf(profile.requestedSampleRate, profile.sampleRate, probe?.sampleRate),
    bufferSize: bufferSizeOf(
      profile.requestedBufferSize,
      profile.bufferSize,
      probe?.bufferPreferred,
      probe?.bufferSize,
    ),
    forceReopen,
    asioForceReopen: forceReopen,
    forceFreshOpen: forceReopen,
    ...(Number.isFinite(driverIndex) && { driverIndex }),
  };
}

/** What the engine runs with by its status. What that leaves open is as it was asked for. */
export function getAudioConfigurationActualFromStatus(
  now: StreamStatus,
  asked: Pick<AudioConfigurationRequest, 'sampleRate' | 'bufferSize'>,
): ActualConfiguration {
  return {
    ok: now.ok,
    status: now.status || (now.ok ? 'Ready' : 'Configuration Incomplete'),
    sampleRate: sampleRateOf(now.sampleRate, asked.sampleRate),
    bufferSize: bufferSizeOf(now.bufferSize, asked.bufferSize),
    outputChannels: now.channelCount ?? 0,
    inputChannels: 0,
    latency: now.latency ?? 0,
  };
}

const firstOf = (values: unknown[]) =>
  values.find((value) => value !== undefined && value !== null);

/** The first that is given counts, usable or not. */
function sampleRateOf(...values: unknown[]): number {
  const rate = Math.round(Number(firstOf(values)));
  return rate >= 8000 ? rate : defaultConfiguration.sampleRate;
}

function bufferSizeOf(...values: unknown[]): number {
  const size = Math.round(Number(firstOf(values)));
  return size > 0 ? size : defaultConfiguration.bufferSize;
}
