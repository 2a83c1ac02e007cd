import type { MidiPort } from '../../../bridge/requests/midi';
import { resolveNativeMidiDeviceByIdOrName } from '../../../morvane-core/control/midi-device';
import { createPressReader } from '../../../morvane-core/control/midi-press';
import { isAssigned } from '../../../morvane-core/control/read-control';
import {
  actions,
  type MidiAssignment,
  type MidiInputMessage,
  type ShortcutAction,
} from '../../../morvane-core/control/shortcuts';
import type { Needs } from '../../services';
import { dispatchShortcutAction } from '../shortcut-actions';
import type { MidiConsumer } from './refresh';

/** The shortcut that this note or controller runs, if any. */
export function getActionOfControl(
  { settings }: Needs<'settings'>,
  control: Omit<MidiInputMessage, 'device' | 'value'>,
): ShortcutAction | undefined {
  const { midi } = settings.document.shortcuts;
  return actions.find((action) => isAssigned(midi[action], control));
}

/** Pads and controllers that do what a shortcut key does. */
export function createMidiShortcuts(
  services: Needs<'clock' | 'settings' | 'show' | 'playback' | 'cueList'>,
): MidiConsumer {
  const readPress = createPressReader(services.clock);
  const assigned = () => {
    const { midi } = services.settings.document.shortcuts;
    return actions.map((action) => midi[action]).filter(({ type }) => type !== '');
  };

  return {
    name: 'shortcut',
    isNeeded: () => assigned().length > 0,
    choose: (inputs) => inputsOf(assigned(), inputs),
    hear(message) {
      const press = readPress(message);
      const action = press && getActionOfControl(services, press);
      if (action) dispatchShortcutAction(services, action);
    },
  };
}

function inputsOf(assigned: readonly MidiAssignment[], inputs: readonly MidiPort[]): string[] {
  const found = assigned.flatMap(({ deviceId, deviceName }) => {
    if (!deviceId && !deviceName) return inputs;
    return resolveNativeMidiDeviceByIdOrName(inputs, deviceId, deviceName) ?? [];
  });
  return found.map(({ id }) => id);
}
