import type { AsioDeviceManager, WasapiDeviceManager } from '../../morvane-native/audio';
import type { EngineReport } from '../diagnostics/records';
import type { PlaybackAuthority } from './playback-authority';

interface Engines {
  authority: PlaybackAuthority;
  wasapi: WasapiDeviceManager;
  asio: AsioDeviceManager;
}

/** How the sound engines fare, for diagnostics. */
export function reportOnEngines({ authority, wasapi, asio }: Engines): EngineReport {
  const { playbackDevices, recordingDevices } = wasapi.getSnapshot();
  const asioStatus = asio.getStatus();
  // The format profile is that of the standard engine, whatever plays.
  const { playbackFormatProfile, ...wasapiStatus } = wasapi.getStatus();
  return {
    playbackStatus: authority.getState(),
    wasapiAvailable: true,
    asioAvailable: true,
    wasapiDevices: [...playbackDevices, ...recordingDevices],
    asioDrivers: asio.listDrivers(),
    wasapiStatus,
    asioStatus,
    warnings: asioStatus.lastError ? [asioStatus.lastError] : [],
  };
}
