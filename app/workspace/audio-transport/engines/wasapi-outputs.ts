import type { WasapiDevices } from '../../../bridge/requests/audio-devices';
import {
  assertNativeRouteLocked,
  buildNativeEndpointSignatureFromCatalogItem,
  buildNativeEndpointSignatureFromStatus,
  findOutputDevice,
} from '../../../morvane-core/sound/output-endpoint';
import type { Needs } from '../../services';
import { throwRefusal } from '../refusal';
import type { EngineOutputs } from './engine-outputs';

/** The machine's endpoints, as the shared stream plays on them. */
export function createWasapiOutputs(
  services: Needs<'bridge' | 'settings' | 'watchdogLog'>,
): EngineOutputs {
  const { bridge } = services;
  let devices: Promise<WasapiDevices> | null = null;

  async function findDevice(output: string) {
    devices ??= bridge.getWasapiDevices();
    const now = await devices;
    const profiles = services.settings.document.audio.outputProfiles;
    const found = findOutputDevice(output, profiles, now);
    if (found.resolution.matchedCatalogLabel || !now.awaited) return found;
    // The output may have a device that has gone, and of which only the name is known.
    const playbackDevices = [...now.playbackDevices, now.awaited];
    return findOutputDevice(output, profiles, { ...now, playbackDevices });
  }

  async function open(deviceId: string): Promise<number> {
    const opened = await bridge.nativePlaybackOpen(deviceId);
    throwRefusal(opened);
    throwRefusal(await bridge.nativePlaybackStart());
    services.watchdogLog('native-wasapi-open-result', { status: 'started', deviceId });
    return opened.sampleRate ?? 0;
  }

  return {
    async find(output) {
      const { resolution, id, device, name, outputs } = await findDevice(output);
      assertNativeRouteLocked(resolution);
      return {
        name,
        deviceId: resolution.resolvedNativeDeviceId,
        outputs,
        isPlayedOnBy: (stream) =>
          device
            ? buildNativeEndpointSignatureFromCatalogItem(device) ===
              buildNativeEndpointSignatureFromStatus(stream)
            : id === '' || id === stream.deviceId,
        open: () => open(id),
      };
    },
    invalidate() {
      devices = null;
    },
  };
}
