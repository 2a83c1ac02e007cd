import type { Clock } from '../../../../morvane-core/clock';
import { errorText } from '../../../../morvane-core/error-text';
import type { Endpoint, OutputDevices } from './output-devices';

interface ShortRoadNeeds {
  clock: Clock;
  /** The devices have changed. */
  onEndpoints(endpoints: readonly Endpoint[]): void;
  /** The system's sound server has started anew. */
  onServerBack(): void;
  /** The sound server answers after all, though there was no road to it at first. */
  onServerLate(devices: OutputDevices): void;
}

/**
 * The devices as this very thread can play them, with nothing between the mixer and the system. Null
 * where that isn't possible: there the browser plays.
 */
export async function findShortRoad(
  system: NodeJS.Platform,
  needs: ShortRoadNeeds,
): Promise<OutputDevices | null> {
  try {
    // Each file loads its system's library, which others lack.
    if (system === 'linux') {
      return await (await import('./pulse/pulse-devices')).findPulseDevices(needs);
    }
    if (system === 'win32') {
      return (await import('./wasapi/wasapi-devices')).findWasapiDevices(needs);
    }
  } catch (error) {
    console.log(`[audio] Sound goes through the browser: ${errorText(error)}`);
  }
  return null;
}
