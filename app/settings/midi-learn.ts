import type { MidiPort } from '../bridge/requests/midi';
import { resolveNativeMidiDeviceByIdOrName } from '../morvane-core/control/midi-device';
import {
  actions,
  type MidiAssignment,
  type ShortcutAction,
  type ShortcutAssignments,
} from '../morvane-core/control/shortcuts';
import type { DeepReadonly } from '../morvane-core/deep-readonly';

/** The input that controls are learnt from: as it was chosen, and as it is there now. */
export interface LearnInput {
  id: string;
  name: string;
  port: MidiPort | undefined;
}

/** The input that was chosen; else the device of the first control that names one. */
export function learnInputOf(
  { midiInputId, midiInputName, midi }: DeepReadonly<ShortcutAssignments>,
  inputs: readonly MidiPort[],
): LearnInput {
  const chosen = { deviceId: midiInputId, deviceName: midiInputName };
  const { deviceId: id, deviceName: name } =
    [chosen, ...actions.map((action) => midi[action])].find(
      ({ deviceId, deviceName }) => deviceId || deviceName,
    ) ?? chosen;
  return { id, name, port: resolveNativeMidiDeviceByIdOrName(inputs, id, name) };
}

/**
 * Whether the control already does something else. An assignment without a device stands for every
 * device.
 */
export function isTaken(
  { midi }: DeepReadonly<ShortcutAssignments>,
  action: ShortcutAction,
  { deviceId, type, channel, number }: MidiAssignment,
): boolean {
  return actions.some((other) => {
    const known = midi[other];
    return (
      other !== action &&
      known.type === type &&
      known.channel === channel &&
      known.number === number &&
      (!known.deviceId || !deviceId || known.deviceId === deviceId)
    );
  });
}
