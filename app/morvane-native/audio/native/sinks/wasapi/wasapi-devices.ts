import path from 'node:path';
import type { Clock } from '../../../../../morvane-core/clock';
import { createGate } from '../../../../../morvane-core/gate';
import { startNativeThread } from '../../../../native-thread';
import type { Endpoint, OutputDevices } from '../output-devices';
import { windows } from './library';
import { openWasapiOutput } from './wasapi-output';

interface WasapiDevicesNeeds {
  clock: Clock;
  onEndpoints(endpoints: readonly Endpoint[]): void;
}

/**
 * The machine's devices as Windows knows them, played by this very thread. Importing this file fails
 * where Windows' own libraries can't be called.
 */
export function findWasapiDevices({ clock, onEndpoints }: WasapiDevicesNeeds): OutputDevices {
  let endpoints: readonly Endpoint[] = [];
  const devicesKnown = createGate();

  // In the build, the bundle of that thread lies beside the mixer's. It ends with this thread.
  const watch = startNativeThread(path.join(__dirname, 'windows-devices-worker.cjs'), null);
  watch.on('message', (found: readonly Endpoint[]) => {
    endpoints = found;
    devicesKnown.open();
    onEndpoints(found);
  });

  if (!windows.AvSetMmThreadCharacteristicsW('Pro Audio', [0])) {
    console.log('[audio] The mixer gets no real-time priority from this system.');
  }

  return {
    async endpoints() {
      await devicesKnown.opened;
      return endpoints;
    },
    open: async (endpoint, source) => openWasapiOutput({ clock, endpoint, source }),
  };
}
