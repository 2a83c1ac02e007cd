import type { AsioDriverRequest, AsioReport } from '../../bridge/requests/asio';
import type { AudioEngine } from '../../bridge/requests/audio-authority';
import type { StreamStatus } from '../../bridge/requests/sound-stream';
import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import type { AudioProfile } from '../../morvane-core/settings/profiles';
import {
  type ActualConfiguration,
  buildAudioConfigurationRequestFromProfile,
  defaultConfiguration,
  getAudioConfigurationActualFromStatus,
} from '../../morvane-core/sound/engine-configuration';
import type { Needs } from '../services';

type Profile = DeepReadonly<AudioProfile>;

/** How the native engines are configured, and what they make of it. */
interface AudioConfigurations {
  /** What a profile that says nothing gets. */
  defaults(): { sampleRate: number; bufferSize: number };
  /** What the selected engine is asked for by this profile. */
  buildRequest(profile: Profile): AsioDriverRequest;
  /** Stops everything, and opens the selected engine anew as the output profile says. */
  apply(profile: Profile): Promise<ActualConfiguration>;
  /** What the selected engine runs with now. */
  refresh(profile: Profile): Promise<ActualConfiguration>;
  /** Stops the ASIO stream and shows the driver's own panel; tells what the driver runs with then. */
  openAsioConfigurationPanel(
    profile: Profile,
  ): Promise<AsioReport & { actual: ActualConfiguration }>;
}

/** They need no stream, and take whatever rate a file has. */
const PAGE_PLAYERS: StreamStatus = { ok: true, status: '' };

export function createAudioConfigurations(
  services: Needs<'bridge' | 'settings' | 'playback' | 'transport'>,
): AudioConfigurations {
  const requestFor = (profile: Profile, forceReopen: boolean) =>
    buildAudioConfigurationRequestFromProfile(
      profile,
      services.settings.document.audio.engine,
      forceReopen,
    );

  async function statusOf(engine: AudioEngine): Promise<StreamStatus> {
    return engine === 'standard' ? PAGE_PLAYERS : services.bridge.nativePlaybackStatus();
  }

  return {
    defaults: () => ({ ...defaultConfiguration }),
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
        const { nativeDeviceId, systemDeviceId } = request;
        const chosen = systemDeviceId === 'default' ? '' : systemDeviceId;
        const opened = await bridge.nativePlaybackOpen(nativeDeviceId || chosen);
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
