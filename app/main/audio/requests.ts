import path from 'node:path';
import { joinHandlers } from '../../bridge/handlers';
import type { Events, PageLoad } from '../../bridge/operations';
import type { Clock } from '../../morvane-core/clock';
import { createAudioPlaybackAuthority } from '../../morvane-core/sound/audio-playback-authority';
import { type LeasedPcm, loadNativeAudio } from '../../morvane-native/audio';
import type { WatchdogLog } from '../watchdog-log';
import { createAsioRequests } from './asio-requests';
import { audioAuthorityHandlers } from './authority-requests';
import { createDeviceCatalogue } from './device-catalogue';
import { reportOnEngines } from './engine-report';
import { createLtcRequests } from './ltc-requests';
import { createVoiceRequests } from './voice-requests';
import { createWasapiRequests } from './wasapi-requests';

interface AudioNeeds {
  appFolder: string;
  clock: Clock;
  leasedPcm: LeasedPcm;
  watchdogLog: Pick<WatchdogLog, 'appendWatchdogLogEntry'>;
  broadcast(catalog: Events['morvane-audio:native-device-catalog-changed']): void;
}

/** The machine's sound, for pages and for the application's end. */
export function createAudio({ appFolder, clock, leasedPcm, watchdogLog, broadcast }: AudioNeeds) {
  const native = loadNativeAudio(path.join(appFolder, 'morvane-native/audio'), leasedPcm);
  const wasapi = native.wasapiDeviceManager;
  const asio = native.asioDeviceManager;
  const authority = createAudioPlaybackAuthority({
    date: clock.date,
    watchdog: (entry) => watchdogLog.appendWatchdogLogEntry(entry, 'audio-authority'),
  });

  const catalogue = createDeviceCatalogue({
    clock,
    devicesKnown: native.devicesKnown,
    wasapi,
    asio,
    broadcast,
  });
  const wasapiRequests = createWasapiRequests(wasapi);
  const asioRequests = createAsioRequests(asio, watchdogLog, catalogue.listed);
  const ltcRequests = createLtcRequests({ wasapi, asio });
  return {
    handlers: joinHandlers(
      catalogue.handlers,
      wasapiRequests.handlers,
      asioRequests.handlers,
      ltcRequests.handlers,
      createVoiceRequests({ wasapi, asio }).handlers,
      audioAuthorityHandlers(authority),
    ),
    pageGone(page: PageLoad) {
      wasapiRequests.pageGone(page);
      asioRequests.pageGone(page);
      ltcRequests.pageGone(page);
    },
    reportOnEngines: () => reportOnEngines({ authority, wasapi, asio }),
    connectToApplication: native.connectToApplication,
    disconnectFromApplication: native.disconnectFromApplication,
    initializeNativeAudioCatalogNotifications: catalogue.initializeNativeAudioCatalogNotifications,
    held: {
      stopNativeAudioCatalogNotifications: catalogue.stopNativeAudioCatalogNotifications,
      releaseNativePlaybackProject: wasapi.playback.nativePlaybackReleaseProjectResources,
      closeNativePlayback: wasapi.playback.nativePlaybackClose,
    },
  };
}
