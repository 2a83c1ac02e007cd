import type { MidiMessage } from '../../bridge/requests/midi';
import { resolveNativeMidiDeviceByIdOrName } from './midi-device';
import { type MidiAssignment, type MidiInputMessage, normalizeMidiMessage } from './shortcuts';

/** A note that was struck, or a controller that was moved, perhaps back to 0. */
export type MidiControlMessage = MidiInputMessage & { type: 'note' | 'cc' };

/** A note or controller of a device, as a cue or a shortcut stores it. */
export type AssignedControl = MidiAssignment & { type: 'note' | 'cc' };

/** The note or controller of a message; nothing for a note that was let go, and for all others. */
export function readControl(message: MidiMessage): MidiControlMessage | undefined {
  const { deviceId: id, deviceName: name, data } = message;
  const heard = normalizeMidiMessage(data, { id, name });
  return heard && isControl(heard) ? heard : undefined;
}

/** A text that is the same for all messages of one pad, key or fader. */
export function controlKeyOf({ deviceId, type, channel, number }: MidiInputMessage): string {
  return [deviceId, type, channel, number].join('|');
}

/**
 * Whether the assignment means this control. An assignment that names no device means any device's.
 */
export function isAssigned(
  { deviceId, deviceName, type, channel, number }: MidiAssignment,
  heard: Omit<MidiInputMessage, 'device' | 'value'>,
): boolean {
  if (heard.type !== type || heard.channel !== channel || heard.number !== number) return false;
  const device = { id: heard.deviceId, name: heard.deviceName };
  const isFromAnywhere = !deviceId && !deviceName;
  return isFromAnywhere || !!resolveNativeMidiDeviceByIdOrName([device], deviceId, deviceName);
}

const isControl = (heard: MidiInputMessage): heard is MidiControlMessage =>
  heard.type !== 'noteOff';
