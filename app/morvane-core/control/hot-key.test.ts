import assert from 'node:assert/strict';
import { test } from 'node:test';
import { formatCapturedHotKey } from './hot-key';

test('a pressed key is named with what is held', () => {
  const none = { ctrlKey: false, shiftKey: false, altKey: false, metaKey: false };
  const cases: [press: Partial<KeyboardEvent>, text: string][] = [
    [{ key: 'Q', ctrlKey: true, shiftKey: true }, 'Ctrl + Shift + Q'],
    [{ key: 'Alt', altKey: true }, ''],
    [{ key: 'AltGraph' }, ''],
    [{ key: ' ' }, 'Space'],
    [{ key: 'q' }, 'Q'],
    [{ key: 'ArrowRight' }, 'Arrow Right'],
    [{ key: 'F5', metaKey: true }, 'Meta + F5'],
    [{ key: 'س', code: 'KeyS' }, 'S'],
    [{ key: 'Dead', code: 'Equal', shiftKey: true }, 'Shift + Key left of Backspace'],
    [{ key: '' }, ''],
  ];
  for (const [press, text] of cases) {
    assert.equal(formatCapturedHotKey({ key: '', ...none, ...press }), text);
  }
});
