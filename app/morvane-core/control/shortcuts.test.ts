import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  actions,
  blankMidi,
  defaultKeyboard,
  ensure,
  keyboardEventMatchesAssignment,
  midiAssignmentDisplay,
  normalizeKeyboardAssignment,
  normalizeKeyboardEvent,
  normalizeMidiAssignment,
  normalizeMidiMessage,
  setAssignment,
} from './shortcuts';

test('keys are read as people write them', () => {
  const cases: [text: unknown, keys: string][] = [
    ['shift+ctrl+z', 'Ctrl+Shift+Z'],
    ['Cmd+Option+K', 'Alt+Meta+K'],
    ['Ctrl+ctrl+a', 'Ctrl+A'],
    ['A+B', 'B'],
    ['esc', 'Escape'],
    ['spacebar', 'Space'],
    ['arrow  up', 'ArrowUp'],
    ['f5', 'F5'],
    ['PageDown', 'PageDown'],
    ['Ctrl+', ''],
    ['Shift', ''],
    ['+', ''],
    [null, ''],
  ];
  for (const [text, keys] of cases) assert.equal(normalizeKeyboardAssignment(text), keys);
});

const press = (key: string, held: object = {}) => ({
  key,
  ctrlKey: false,
  altKey: false,
  shiftKey: false,
  metaKey: false,
  ...held,
});

test('a key press that can be no assignment gives none', () => {
  const cases: [ReturnType<typeof press>, string][] = [
    [press('='), '='],
    [press('+'), ''],
    [press('+', { ctrlKey: true, shiftKey: true }), ''],
    [press('Shift', { shiftKey: true }), ''],
  ];
  for (const [event, keys] of cases) assert.equal(normalizeKeyboardEvent(event), keys, event.key);
});

test('a key press matches with exactly its modifiers', () => {
  const cases: [ReturnType<typeof press>, string, boolean][] = [
    [press(' '), 'Space', true],
    [press('z', { ctrlKey: true }), 'Ctrl+Z', true],
    [press('Z', { ctrlKey: true, shiftKey: true }), 'Ctrl+Z', false],
    [press('A', { shiftKey: true }), 'A', false],
    [press('Shift', { shiftKey: true }), 'Shift', false],
    [press('Escape'), '', false],
    [press('س', { ctrlKey: true, code: 'KeyS' }), 'Ctrl+S', true],
    [press('س', { code: 'KeyS' }), 'س', true],
    [press('q', { code: 'KeyA' }), 'A', false],
    [press('Dead', { code: 'Backquote' }), 'key left of 1', true],
    [press('Dead', { code: 'Equal' }), 'Key left of 1', false],
    [press('Dead', { code: 'Equal' }), 'Dead', true],
  ];
  for (const [event, keys, matches] of cases) {
    assert.equal(keyboardEventMatchesAssignment(event, keys), matches, `${event.key} ${keys}`);
  }
});

test('MIDI controls are read from records and texts', () => {
  const cases: [stored: unknown, display: string][] = [
    [{ type: 'NOTE', channel: 0, number: 200 }, 'Ch 1 / Note 127'],
    [{ type: 'cc', channel: 99, deviceName: 'Keys' }, 'Keys Ch 16 / CC 0'],
    ['{"type":"note","channel":2,"number":5}', 'Ch 2 / Note 5'],
    ['ch 2 cc 7', 'Ch 2 / CC 7'],
    ['1 note 60', 'Ch 1 / Note 60'],
    ['channel 20 note 200', 'Ch 16 / Note 127'],
    ['2 control 3', 'Ch 2 / CC 3'],
    [{ type: 'pitch', channel: 1 }, ''],
    ['5', ''],
    ['', ''],
    [undefined, ''],
  ];
  for (const [stored, display] of cases) assert.equal(midiAssignmentDisplay(stored), display);
  assert.deepEqual(normalizeMidiAssignment('nothing'), blankMidi());
});

test('only notes and controllers are heard, and match by what both sides name', () => {
  const types: [bytes: number[], type: string | undefined][] = [
    [[0x90, 60, 1], 'note'],
    [[0x90, 60, 0], 'noteOff'],
    [[0x80, 60, 64], 'noteOff'],
    [[0xb0, 7, 0], 'cc'],
    [[0xc0, 5], undefined],
    [[0x90], undefined],
  ];
  const device = { id: 'a', name: 'Keys' };
  for (const [bytes, type] of types) {
    assert.equal(normalizeMidiMessage(bytes, device)?.type, type);
  }
  assert.equal(normalizeMidiMessage([0x9f, 1, 1], device)?.channel, 16);
});

test('a key that was taken away stays away, what is no key gets the default one', () => {
  const settings = { shortcuts: { keyboard: { pause: 'Ctrl+', stop: 5, undo: 'u' } } };
  const filled = ensure(settings);
  assert.deepEqual(filled.keyboard, { ...defaultKeyboard, undo: 'U' });
  assert.deepEqual(Object.keys(filled.midi), actions);

  setAssignment(settings, 'keyboard', 'go', '');
  setAssignment(settings, 'midi', 'go', 'ch 2 cc 7');
  setAssignment(settings, 'mouse', 'stop', 'X');
  setAssignment(settings, 'keyboard', 'jump', 'X');
  const { keyboard, midi } = ensure(settings);
  assert.deepEqual(keyboard, { ...defaultKeyboard, undo: 'U', go: '' });
  assert.equal(midiAssignmentDisplay(midi.go), 'Ch 2 / CC 7');
});
