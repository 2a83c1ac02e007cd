import assert from 'node:assert/strict';
import { test } from 'node:test';
import { getHotKeyName, getKeyHolder, getPressedNames } from './key-holder';
import type { KeyPress } from './keys';
import { defaultKeyboard } from './shortcuts';

test('a key belongs to a shortcut, else to the first cue that has it, however both write it', () => {
  const keyboard = { ...defaultKeyboard, redo: 'Ctrl+Shift+Z', stop: '', undo: 'س' };
  const hotKeys = [
    'Ctrl + Shift + Z',
    'Arrow Left',
    'ج',
    '+',
    'Dead',
    'P',
    'SS',
    'I',
    'Not Assigned',
  ];
  const cuesWith = (name: string) =>
    hotKeys.filter((hotCueKey) => getHotKeyName({ hotCueEnabled: true, hotCueKey }) === name);
  const none = { ctrlKey: false, shiftKey: false, altKey: false, metaKey: false };
  const cases: [press: Partial<KeyPress>, holder: object | undefined][] = [
    [{ key: 'Z', ctrlKey: true, shiftKey: true }, { action: 'redo' }],
    [{ key: 'z', ctrlKey: true }, undefined],
    [{ key: 'p' }, { action: 'pause' }],
    [{ key: 'ArrowUp' }, { action: 'previousCue' }],
    [{ key: 'ArrowLeft' }, { cue: 'Arrow Left' }],
    [{ key: '+' }, { cue: '+' }],
    // Stored when keys were still named in the language of the keyboard.
    [{ key: 'ج', code: 'BracketLeft' }, { cue: 'ج' }],
    [{ key: '[', code: 'BracketLeft' }, undefined],
    [{ key: 'س', code: 'KeyS' }, { action: 'undo' }],
    [{ key: 'Dead', code: 'Equal' }, { cue: 'Dead' }],
    [{ key: 'ß', code: 'Minus' }, { cue: 'SS' }],
    // With Caps Lock.
    [{ key: 'ẞ', code: 'Minus' }, { cue: 'SS' }],
    [{ key: 'İ', code: 'Quote' }, { cue: 'I' }],
    [{ key: 'Shift', shiftKey: true }, undefined],
  ];
  for (const [event, holder] of cases) {
    const names = getPressedNames({ key: '', ...none, ...event });
    assert.deepEqual(getKeyHolder(names, keyboard, cuesWith), holder, event.key);
  }
  assert.equal(getHotKeyName({ hotCueEnabled: false, hotCueKey: 'Q' }), '');
});
