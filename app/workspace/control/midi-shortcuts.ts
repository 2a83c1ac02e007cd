import type { MidiMessage, MidiPort } from '../../bridge/requests/midi';
import { errorText } from '../../morvane-core/error-text';
import { resolveNativeMidiDeviceByIdOrName } from '../../morvane-core/midi-device';
import { createQueue } from '../../morvane-core/queue';
import {
  actions,
  type MidiAssignment,
  type MidiDevice,
  type MidiInputMessage,
  normalizeMidiMessage,
} from '../../morvane-core/shortcuts';
import type { Needs } from '../services';
import type { RuntimeNativeMidiAuthority } from './midi-inputs';
import { dispatchShortcutAction } from './shortcut-actions';

/** A pad that bounces is pressed once. */
const BOUNCE_MS = 120;
/** How soon an input is heard that is plugged in while the page runs. */
const REFRESH_MS = 3000;

/** Returns what opens the inputs that the settings name, now and as long as they name any. */
export function createMidiShortcuts(
  services: Needs<'bridge' | 'clock' | 'settings' | 'show' | 'playback' | 'cueList'>,
  inputs: RuntimeNativeMidiAuthority,
): () => void {
  const inTurn = createQueue();
  const lastRun = new Map<string, number>();
  let cancelRefresh = () => {};

  async function listInputs(): Promise<readonly MidiPort[]> {
    try {
      return await services.bridge.midiListInputs();
    } catch (error) {
      console.warn('Native shortcut MIDI enumeration unavailable', errorText(error));
      return [];
    }
  }

  async function openInputs(): Promise<void> {
    const { midi } = services.settings.document.shortcuts;
    const assigned = actions.map((action) => midi[action]).filter(({ type }) => type !== '');
    const needed = assigned.length > 0 ? inputsOf(assigned, await listInputs()) : [];
    await inputs.configureRuntimeNativeMidiConsumer('shortcut', needed, hear);
    cancelRefresh();
    if (assigned.length > 0) cancelRefresh = services.clock.after(REFRESH_MS, refresh);
  }

  function hear(message: MidiMessage): void {
    const { deviceId: id, deviceName: name } = message;
    const heard = normalizeMidiMessage(message, { id, name });
    if (!heard || heard.type === 'noteOff' || heard.value === 0) return;
    const control = [id, heard.type, heard.channel, heard.number].join('|');
    const now = services.clock.now();
    if (now - (lastRun.get(control) ?? Number.NEGATIVE_INFINITY) < BOUNCE_MS) return;
    const { midi } = services.settings.document.shortcuts;
    const action = actions.find((one) => isMeant(heard, midi[one]));
    if (!action) return;
    lastRun.set(control, now);
    dispatchShortcutAction(services, action);
  }

  function refresh(): void {
    inTurn(openInputs);
  }
  return refresh;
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
