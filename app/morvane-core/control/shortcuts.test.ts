/*
 * Checks how stored shortcuts and raw MIDI bytes become the records that the program compares.
 * Assignments are read from records, JSON and loose texts, mostly by way of their display text.
 * The last test runs `ensure` and `setAssignment` on one settings object, which both change in
 * place, so its steps build on each other.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  actions,
  blankMidi,
  defaultKeyboard,
  ensure,
  midiAssignmentDisplay,
  normalizeMidiAssignment,
  normalizeMidiMessage,
  setAssignment,
} from './shortcuts';

test('MIDI controls are read from records and texts', () => {
  // Numbers out of range are pulled to the nearest end, so channel 20 is 16 and note 200 is 127. A
  // type other than note or cc leaves nothing assigned.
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
  // The display is empty for a blank record whatever its other fields hold, so the record itself
  // is compared.
  assert.deepEqual(normalizeMidiAssignment('nothing'), blankMidi());
});

test('only notes and controllers are heard, and match by what both sides name', () => {
  // A note with velocity 0 is a release, but a controller at 0 is still heard. A lone status byte
  // is too short.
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
  // "Ctrl+" names no key and 5 is no text, so both get the default; only a blank text means taken
  // away.
  const settings = { shortcuts: { keyboard: { pause: 'Ctrl+', stop: 5, undo: 'u' } } };
  const filled = ensure(settings);
  assert.deepEqual(filled.keyboard, { ...defaultKeyboard, undo: 'U' });
  assert.deepEqual(Object.keys(filled.midi), actions);

  setAssignment(settings, 'keyboard', 'go', '');
  setAssignment(settings, 'midi', 'go', 'ch 2 cc 7');
  // An unknown kind or action changes no assignment.
  setAssignment(settings, 'mouse', 'stop', 'X');
  setAssignment(settings, 'keyboard', 'jump', 'X');
  // Filling again must keep the empty key of `go` and not bring Space back.
  const { keyboard, midi } = ensure(settings);
  assert.deepEqual(keyboard, { ...defaultKeyboard, undo: 'U', go: '' });
  assert.equal(midiAssignmentDisplay(midi.go), 'Ch 2 / CC 7');
});
