import path from 'node:path';
import { joinHandlers } from '../../bridge/handlers';
import type { Events, Handlers, PageLoad } from '../../bridge/operations';
import type { Clock } from '../../morvane-core/clock';
import {
  AsioDeviceManager,
  createAudioEngine,
  WasapiDeviceManager,
} from '../../morvane-native/audio';
import type { Held } from '../shutdown';
import type { WatchdogLog } from '../watchdog-log';
import { createAsioRequests } from './asio-requests';
import { createDeviceCatalogue } from './device-catalogue';
import { reportOnEngines } from './engine-report';
import { createLtcRequests } from './ltc-requests';
import { createPlaybackAuthority } from './playback-authority';
import { createPlaybackRequests } from './playback-requests';
import type { LeasedPcm } from './read-pcm';

interface AudioNeeds {
  appFolder: string;
  clock: Clock;
  leasedPcm: LeasedPcm;
  watchdogLog: Pick<WatchdogLog, 'appendWatchdogLogEntry'>;
  broadcast(catalog: Events['morvane-audio:native-device-catalog-changed']): void;
}

/** The machine's sound, for pages and for the application's end. */
export function createAudio({ appFolder, clock, leasedPcm, watchdogLog, broadcast }: AudioNeeds) {
  const engine = createAudioEngine(
    path.join(appFolder, 'morvane-native/audio/native/build/Release'),
  );
  const wasapi = new WasapiDeviceManager(engine);
  const asio = new AsioDeviceManager(engine);
  const authority = createPlaybackAuthority(
    (entry) => watchdogLog.appendWatchdogLogEntry(entry, 'audio-authority'),
    clock.date,
  );

  const catalogue = createDeviceCatalogue({
    clock,
    devicesKnown: engine.devicesKnown,
    wasapi,
    asio,
    broadcast,
  });
  const voices = createPlaybackRequests(engine, leasedPcm);
  const ltc = createLtcRequests(engine);
  return {
    handlers: joinHandlers(
      catalogue.handlers,
      voices.handlers,
      createAsioRequests(asio, voices, watchdogLog, catalogue.listed),
      ltc.handlers,
      authority.handlers,
      {
        getWasapiStatus: () => wasapi.getStatus(),
        getPlaybackFormatProfile: () => wasapi.getPlaybackFormatProfile(),
        updateNativeInspectorSnapshot: (_from, snapshot) =>
          wasapi.updateNativeInspectorSnapshot({ ...snapshot }),
        refreshPlaybackFormatProfile: () => wasapi.refreshPlaybackFormatProfile(),
      } satisfies Partial<Handlers>,
    ),
    pageGone(page: PageLoad) {
      voices.pageGone(page);
      ltc.pageGone(page);
    },
    reportOnEngines: () => reportOnEngines({ authority, wasapi, asio }),
    connectToApplication: engine.connect,
    disconnectFromApplication: engine.end,
    initializeNativeAudioCatalogNotifications: catalogue.initializeNativeAudioCatalogNotifications,
    held: {
      stopNativeAudioCatalogNotifications: catalogue.stopNativeAudioCatalogNotifications,
      releaseNativePlaybackProject: voices.handlers.nativePlaybackReleaseProjectResources,
      closeNativePlayback: engine.closeStream,
    } satisfies Partial<Held>,
  };
}
