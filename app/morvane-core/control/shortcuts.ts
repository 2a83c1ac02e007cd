/** Which keys and MIDI controls do what, and whether an input is one of them. */
import type { AnyRecord } from '../../bridge/request';
import { numberOf, recordOf, textOf } from '../settings/stored-values';
import { normalizeKeyboardAssignment } from './keys';

/** What a key or a MIDI control can do, whatever is selected. */
export type ShortcutAction =
  'go' | 'pause' | 'stop' | 'stopAll' | 'nextCue' | 'previousCue' | 'undo' | 'redo';

/** One MIDI control. Without a `type` none is assigned; without a device any will do. */
export interface MidiAssignment {
  deviceId: string;
  deviceName: string;
  type: '' | 'note' | 'cc';
  /** 1 to 16. */
  channel: number;
  /** 0 to 127. */
  number: number;
}

/** A key, or a MIDI control, for each action. */
export interface ShortcutAssignments {
  /** The input that MIDI controls are learnt from. */
  midiInputId: string;
  midiInputName: string;
  /** Like "Ctrl+Z"; empty when the operator took the key away. */
  keyboard: Record<ShortcutAction, string>;
  midi: Record<ShortcutAction, MidiAssignment>;
}

/** A note or controller that arrived. */
export interface MidiInputMessage {
  device: MidiDevice;
  deviceId: string;
  deviceName: string;
  type: 'note' | 'noteOff' | 'cc';
  channel: number;
  number: number;
  value: number;
}

export interface MidiDevice {
  id: string;
  name: string;
}

/** The first of two actions wins when both have the same key or control. */
export const actions: readonly ShortcutAction[] = [
  'go',
  'pause',
  'stop',
  'stopAll',
  'nextCue',
  'previousCue',
  'undo',
  'redo',
];

export const actionNames: Readonly<Record<ShortcutAction, string>> = {
  go: 'GO',
  pause: 'Pause',
  stop: 'Stop',
  stopAll: 'Stop All',
  nextCue: 'Next Cue',
  previousCue: 'Previous Cue',
  undo: 'Undo',
  redo: 'Redo',
};

export const defaultKeyboard: Readonly<Record<ShortcutAction, string>> = {
  go: 'Space',
  pause: 'P',
  stop: 'Shift+Escape',
  stopAll: 'Escape',
  nextCue: 'ArrowDown',
  previousCue: 'ArrowUp',
  undo: 'Ctrl+Z',
  redo: 'Ctrl+Y',
};

export function blankMidi(): MidiAssignment {
  return { deviceId: '', deviceName: '', type: '', channel: 0, number: 0 };
}

export function forEachAction<Value>(
  make: (action: ShortcutAction) => Value,
): Record<ShortcutAction, Value> {
  return {
    go: make('go'),
    pause: make('pause'),
    stop: make('stop'),
    stopAll: make('stopAll'),
    nextCue: make('nextCue'),
    previousCue: make('previousCue'),
    undo: make('undo'),
    redo: make('redo'),
  };
}

/** Fills the shortcuts of `settings`, in place. What is no key at all gets the default one. */
export function ensure(settings: { shortcuts?: unknown }): ShortcutAssignments {
  const shortcuts = recordOf(settings.shortcuts);
  const [keyboard, midi] = [recordOf(shortcuts.keyboard), recordOf(shortcuts.midi)];
  const keyOf = (action: ShortcutAction): string => {
    const stored = keyboard[action];
    const isTakenAway = typeof stored === 'string' && stored.trim() === '';
    const key = typeof stored === 'string' ? normalizeKeyboardAssignment(stored) : '';
    return isTakenAway ? '' : key || defaultKeyboard[action];
  };
  const filled = {
    ...shortcuts,
    midiInputId: textOf(shortcuts.midiInputId),
    midiInputName: textOf(shortcuts.midiInputName),
    keyboard: { ...keyboard, ...forEachAction(keyOf) },
    midi: { ...midi, ...forEachAction((action) => normalizeMidiAssignment(midi[action])) },
  };
  settings.shortcuts = filled;
  return filled;
}

/** Sets one key or control in `settings`, in place; empty takes it away. */
export function setAssignment<Settings extends { shortcuts?: unknown }>(
  settings: Settings,
  kind: string,
  action: string,
  assignment: unknown,
): Settings {
  const shortcuts = ensure(settings);
  const known = actions.find((one) => one === action);
  if (known && kind === 'keyboard') {
    shortcuts.keyboard[known] = normalizeKeyboardAssignment(assignment);
  }
  if (known && kind === 'midi') shortcuts.midi[known] = normalizeMidiAssignment(assignment);
  return settings;
}

/** Reads a record, its JSON text, or a text like "ch 2 cc 7". */
export function normalizeMidiAssignment(value: unknown): MidiAssignment {
  const stored = typeof value === 'string' ? readMidiText(value.trim()) : recordOf(value);
  const type = textOf(stored.type).toLowerCase();
  if (type !== 'note' && type !== 'cc') return blankMidi();
  return {
    deviceId: textOf(stored.deviceId),
    deviceName: textOf(stored.deviceName),
    type,
    channel: numberOf(stored.channel, 1, 1, 16),
    number: numberOf(stored.number, 0, 0, 127),
  };
}

function readMidiText(text: string): AnyRecord {
  try {
    return recordOf(JSON.parse(text));
  } catch {
    const found = /(?:(?:ch|channel)\s+)?(\d+).*?(note|cc|control)\s*(\d+)/is.exec(text);
    if (!found) return {};
    const [, channel, word = '', number] = found;
    return { type: /note/i.test(word) ? 'note' : 'cc', channel, number };
  }
}

/** The note or controller that a device has sent; nothing for other messages. */
export function normalizeMidiMessage(
  data: ArrayLike<number>,
  device: MidiDevice,
): MidiInputMessage | undefined {
  const [status = 0, number = 0, value = 0] = Array.from(data);
  const type = messageType(status >> 4, value);
  if (data.length < 2 || !type) return undefined;
  return {
    device,
    deviceId: device.id,
    deviceName: device.name,
    type,
    channel: (status & 0x0f) + 1,
    number,
    value,
  };
}

function messageType(command: number, value: number): MidiInputMessage['type'] | undefined {
  if (command === 0x9) return value > 0 ? 'note' : 'noteOff';
  if (command === 0x8) return 'noteOff';
  return command === 0xb ? 'cc' : undefined;
}

/** "Keys Ch 1 / Note 60"; empty when none is assigned. */
export function midiAssignmentDisplay(assignment: unknown): string {
  const { deviceName, ...control } = normalizeMidiAssignment(assignment);
  if (!control.type) return '';
  return deviceName ? `${deviceName} ${midiControlText(control)}` : midiControlText(control);
}

/** "Ch 1 / Note 60". */
export function midiControlText({
  type,
  channel,
  number,
}: Pick<MidiAssignment, 'type' | 'channel' | 'number'>): string {
  return `Ch ${channel} / ${type === 'note' ? 'Note' : 'CC'} ${number}`;
}
