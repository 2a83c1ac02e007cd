import type { AudioDevice } from '../bridge/requests/audio-devices';
import { isDefaultOutput } from '../morvane-core/sound/audio-profiles';

/**
 * The browser's id for one of the application's outputs, for pages that play through the browser
 * itself. Browser and native engines give the same device different ids, so its name tells which it
 * is. An empty text is the system's default output, for both.
 */
export async function findBrowserOutput(
  endpointId: string,
  playbackDevices: readonly AudioDevice[],
): Promise<string> {
  if (endpointId === '') return '';
  const device = playbackDevices.find(({ id }) => id === endpointId);
  if (!device) throw new Error('The device is not connected.');
  const known = await navigator.mediaDevices.enumerateDevices();
  // Devices of one make can share their name; both lists keep the system's order.
  const place = playbackDevices.filter(({ name }) => name === device.name).indexOf(device);
  const found = known.filter(
    ({ kind, label, deviceId }) =>
      kind === 'audiooutput' && isLabelOf(device.name, label) && !isDefaultOutput(deviceId),
  )[place];
  if (!found) throw new Error(`The browser doesn't know the device "${device.name}".`);
  return found.deviceId;
}

/** On Windows the browser says behind the name how the device is connected, or its USB id. */
export function isLabelOf(name: string, label: string): boolean {
  return label.replace(/ \((Bluetooth|[\da-f]{4}:[\da-f]{4})\)$/i, '') === name || label === name;
}
