import type { AsioDriverRequest } from '../../../bridge/requests/asio';
import type { AudioEngine } from '../../../bridge/requests/audio-authority';
import type { AsioStatus, NativeStreamStatus } from '../../../bridge/requests/audio-devices';
import type { Needs } from '../../services';
import type { ActualConfiguration, AudioConfigurations, Profile } from '..';

interface AudioConfigurationRequest extends AsioDriverRequest {
  engine: AudioEngine;
  profileId: string;
  systemDevice: string;
  systemDeviceId: string;
  nativeDeviceId: string;
  sampleRate: number;
  bufferSize: number;
}

const MORVANE_AUDIO_CONFIG_DEFAULT_SAMPLE_RATE = 48_000;
const MORVANE_AUDIO_CONFIG_DEFAULT_BUFFER_SIZE = 256;

/** They need no stream, and take whatever rate a file has. */
const PAGE_PLAYERS: NativeStreamStatus = { ok: true, status: '' };

export function createAudioConfigurations(
  services: Needs<'bridge' | 'settings' | 'playback' | 'transport'>,
): AudioConfigurations {
  const requestFor = (profile: Profile, forceReopen: boolean) =>
    buildAudioConfigurationRequestFromProfile(
      profile,
      services.settings.document.audio.engine,
      forceReopen,
    );

  async function statusOf(engine: AudioEngine): Promise<NativeStreamStatus | AsioStatus> {
    if (engine === 'asio') return services.bridge.getAsioStatus();
    return engine === 'standard' ? PAGE_PLAYERS : services.bridge.nativePlaybackStatus();
  }

  return {
    defaults: () => ({
      sampleRate: MORVANE_AUDIO_CONFIG_DEFAULT_SAMPLE_RATE,
      bufferSize: MORVANE_AUDIO_CONFIG_DEFAULT_BUFFER_SIZE,
    }),
    buildRequest: (profile) => requestFor(profile, false),
    async apply(profile) {
      const { bridge, playback, transport } = services;
      const request = requestFor(profile, true);
      await playback.shutdown('audio-settings-apply-ok');
      if (request.engine === 'asio') {
        await transport.hardResetAsioRuntime('audio-settings-apply-ok');
        return getAudioConfigurationActualFromStatus(
          await bridge.startAsioSilentStream(request),
          request,
        );
      }
      if (request.engine === 'wasapi-shared') {
        const opened = await bridge.nativePlaybackOpen(
          request.nativeDeviceId || request.systemDeviceId,
        );
        if (!opened.ok) return getAudioConfigurationActualFromStatus(opened, request);
      }
      return getAudioConfigurationActualFromStatus(await statusOf(request.engine), request);
    },
    async refresh(profile) {
      const request = requestFor(profile, false);
      return getAudioConfigurationActualFromStatus(await statusOf(request.engine), request);
    },
    async openAsioConfigurationPanel(profile) {
      const request = buildAudioConfigurationRequestFromProfile(profile, 'asio', false);
      const panel = await services.bridge.openAsioControlPanel(request);
      const actual = getAudioConfigurationActualFromStatus(await statusOf('asio'), request);
      return { ...panel, actual };
    },
  };
}

export function buildAudioConfigurationRequestFromProfile(
  profile: Profile,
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

/** What the status leaves open is as it was asked for. */
export function getAudioConfigurationActualFromStatus(
  now: NativeStreamStatus & AsioStatus,
  asked: Pick<AudioConfigurationRequest, 'sampleRate' | 'bufferSize'>,
): ActualConfiguration {
  const ok = now.ok !== false;
  const positive = (...values: unknown[]) => Math.max(0, Number(firstOf(values)) || 0);
  return {
    ok,
    status: now.status || (ok ? 'Ready' : 'Configuration Incomplete'),
    sampleRate: sampleRateOf(
      now.actualSampleRate,
      now.currentSampleRate,
      now.driverSampleRate,
      now.sampleRate,
      asked.sampleRate,
    ),
    bufferSize: bufferSizeOf(
      now.actualBufferSize,
      now.bufferSize,
      now.bufferPreferred,
      asked.bufferSize,
    ),
    outputChannels: Math.floor(positive(now.outputChannels, now.outputCount, now.channelCount)),
    inputChannels: Math.floor(positive(now.inputChannels, now.inputCount)),
    latency: positive(now.latency, now.outputLatency, now.inputLatency),
  };
}

const firstOf = (values: unknown[]) =>
  values.find((value) => value !== undefined && value !== null);

/** The first that is given counts, usable or not. */
function sampleRateOf(...values: unknown[]): number {
  const rate = Math.round(Number(firstOf(values)));
  return rate >= 8000 ? rate : MORVANE_AUDIO_CONFIG_DEFAULT_SAMPLE_RATE;
}

function bufferSizeOf(...values: unknown[]): number {
  const size = Math.round(Number(firstOf(values)));
  return size > 0 ? size : MORVANE_AUDIO_CONFIG_DEFAULT_BUFFER_SIZE;
}
