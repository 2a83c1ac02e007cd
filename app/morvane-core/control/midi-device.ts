import type { MidiDevice } from './shortcuts';

/** The input that was stored by its id and name; after it was plugged in anew, the name finds it. */
export function resolveNativeMidiDeviceByIdOrName<Device extends MidiDevice>(
  inputs: readonly Device[],
  id: string,
  name: string,
): Device | undefined {
  const plain = (text: string) => text.trim().toLowerCase();
  return (
    inputs.find((input) => id && input.id === id) ??
    inputs.find((input) => name && input.name === name) ??
    inputs.find((input) => name && plain(input.name) === plain(name))
  );
}
