import type { MidiMessage } from '../../../bridge/requests/midi';
import {
  type MidiInputMessage,
  normalizeMidiMessage,
} from '../../../morvane-core/control/shortcuts';

/** The note that was struck or the controller that was moved; nothing when one was let go. */
export function readControl(message: MidiMessage): MidiInputMessage | undefined {
  const { deviceId: id, deviceName: name, data } = message;
  const heard = normalizeMidiMessage(data, { id, name });
  return heard && heard.type !== 'noteOff' && heard.value > 0 ? heard : undefined;
}
