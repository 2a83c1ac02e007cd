import type { MidiDevice } from './shortcuts';

/** The input or output that was stored by its id and name; after it was plugged in anew, the name finds it. */
export function resolveNativeMidiDeviceByIdOrName<Device extends MidiDevice>(
  devices: readonly Device[],
  id: string,
  name: string,
): Device | undefined {
  const plain = (text: string) => text.trim().toLowerCase();
  return (
    devices.find((device) => id && device.id === id) ??
    devices.find((device) => name && device.name === name) ??
    devices.find((device) => name && plain(device.name) === plain(name))
  );
}
