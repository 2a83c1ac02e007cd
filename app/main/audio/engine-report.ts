import type { AuthorityState } from '../../bridge/requests/audio-authority';
import type {
  AsioDriver,
  AsioStatus,
  WasapiDevices,
  WasapiStatus,
} from '../../bridge/requests/audio-devices';
import type { EngineReport } from '../diagnostics/records';

interface Engines {
  authority: { getState(): AuthorityState };
  wasapi: { getStatus(): WasapiStatus; getSnapshot(): WasapiDevices };
  asio: { getStatus(): AsioStatus; listDrivers(): AsioDriver[] };
}

/** How the sound engines fare, for diagnostics. */
export function reportOnEngines({ authority, wasapi, asio }: Engines): EngineReport {
  const [wasapiStatus, asioStatus] = [wasapi.getStatus(), asio.getStatus()];
  const { playbackDevices, recordingDevices, lastError } = wasapi.getSnapshot();
  const wasapiAvailable = wasapiStatus.available;
  const asioAvailable = asioStatus.available !== false;
  const warnings = [
    wasapiAvailable ? lastError : 'WASAPI manager unavailable',
    asioAvailable ? asioStatus.lastError : 'ASIO manager unavailable',
  ];
  return {
    playbackStatus: authority.getState(),
    wasapiAvailable,
    asioAvailable,
    wasapiDevices: [...playbackDevices, ...recordingDevices],
    asioDrivers: asio.listDrivers(),
    wasapiStatus,
    asioStatus,
    warnings: warnings.flatMap((warning) => warning || []),
  };
}
