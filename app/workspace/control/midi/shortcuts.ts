import type { MidiPort } from '../../../bridge/requests/midi';
import { resolveNativeMidiDeviceByIdOrName } from '../../../morvane-core/control/midi-device';
import { readControl } from '../../../morvane-core/control/read-control';
import {
  actions,
  type MidiAssignment,
  type MidiDevice,
  type MidiInputMessage,
} from '../../../morvane-core/control/shortcuts';
import type { Needs } from '../../services';
import { dispatchShortcutAction } from '../shortcut-actions';
import { createBounceGuard } from './bounce-guard';
import type { MidiConsumer } from './refresh';

/** Pads and controllers that do what a shortcut key does. */
export function createMidiShortcuts(
  services: Needs<'clock' | 'settings' | 'show' | 'playback' | 'cueList'>,
): MidiConsumer {
  const isBounce = createBounceGuard(services.clock);
  const assignments = () => services.settings.document.shortcuts.midi;
  const assigned = () => actions.map((one) => assignments()[one]).filter(({ type }) => type !== '');

  return {
    name: 'shortcut',
    isNeeded: () => assigned().length > 0,
    choose: (inputs) => inputsOf(assigned(), inputs),
    hear(message) {
      const heard = readControl(message);
      const action = heard && actions.find((one) => isMeant(heard, assignments()[one]));
      if (action && !isBounce(heard)) dispatchShortcutAction(services, action);
    },
  };
}

function inputsOf(assigned: readonly MidiAssignment[], inputs: readonly MidiPort[]): string[] {
  const found = assigned.flatMap((one) => (isFromAnywhere(one) ? inputs : inputOf(one, inputs)));
  return found.map(({ id }) => id);
}

function isMeant(heard: MidiInputMessage, wanted: MidiAssignment): boolean {
  return (
    heard.type === wanted.type &&
    heard.channel === wanted.channel &&
    heard.number === wanted.number &&
    (isFromAnywhere(wanted) || inputOf(wanted, [heard.device]).length > 0)
  );
}

function isFromAnywhere({ deviceId, deviceName }: MidiAssignment): boolean {
  return !deviceId && !deviceName;
}

function inputOf<Device extends MidiDevice>(
  { deviceId, deviceName }: MidiAssignment,
  inputs: readonly Device[],
): Device[] {
  const found = resolveNativeMidiDeviceByIdOrName(inputs, deviceId, deviceName);
  return found ? [found] : [];
}
