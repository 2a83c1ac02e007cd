/*
 * Holds two tables of inputs and expected names against the functions of `./keys`. The first feeds
 * `normalizeKeyboardAssignment` with written texts. The second fills each row up to a whole key
 * press and names it twice, by `formatCapturedHotKey` and by `normalizeKeyboardEvent`, which reads
 * the text of the former again.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  formatCapturedHotKey,
  type KeyPress,
  normalizeKeyboardAssignment,
  normalizeKeyboardEvent,
} from './keys';

test('keys are read as people write them', () => {
  // Modifiers come out once each, in the order Ctrl, Alt, Shift, Meta, and of two keys the last
  // counts: "A+B" is "B". Modifiers without a key give an empty text.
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

test('a pressed key is named for cues and for shortcuts, in every language of the keyboard', () => {
  const none = { ctrlKey: false, shiftKey: false, altKey: false, metaKey: false };
  // A Latin `key` wins over its place, so "q" on `KeyA` stays Q, while letters of other scripts go
  // by `code`: "Ж" on `Semicolon` with Shift takes the second sign of ";:", which is ":".
  const cases: [press: Partial<KeyPress>, hotKey: string, shortcut: string][] = [
    [{ key: 'Q', ctrlKey: true, shiftKey: true }, 'Ctrl + Shift + Q', 'Ctrl+Shift+Q'],
    [{ key: 'Alt', altKey: true }, '', ''],
    [{ key: 'AltGraph' }, '', ''],
    [{ key: '' }, '', ''],
    [{ key: ' ' }, 'Space', 'Space'],
    [{ key: 'q', code: 'KeyA' }, 'Q', 'Q'],
    [{ key: '+', ctrlKey: true }, 'Ctrl + +', ''],
    [{ key: 'ArrowRight' }, 'Arrow Right', 'ArrowRight'],
    [{ key: 'F5', metaKey: true }, 'Meta + F5', 'Meta+F5'],
    [{ key: 'س', code: 'KeyS' }, 'S', 'S'],
    [{ key: 'لا', code: 'KeyB' }, 'B', 'B'],
    [{ key: 'ج', code: 'BracketLeft' }, '[', '['],
    [{ key: '١', code: 'Digit1' }, '1', '1'],
    [{ key: '۱', code: 'Numpad1' }, '1', '1'],
    [{ key: 'و', code: 'Comma', ctrlKey: true }, 'Ctrl + ,', 'Ctrl+,'],
    [{ key: 'Ж', code: 'Semicolon', shiftKey: true }, 'Shift + :', 'Shift+:'],
    [{ key: 'ü', code: 'BracketLeft' }, 'Ü', 'Ü'],
    [{ key: 'ß', code: 'Minus' }, 'ß', 'ß'],
    [{ key: '§', code: 'Backquote' }, '§', '§'],
    [{ key: '؟', code: 'Slash', shiftKey: true }, 'Shift + ؟', 'Shift+؟'],
    [
      { key: 'Dead', code: 'Equal', shiftKey: true },
      'Shift + Key left of Backspace',
      'Shift+Key left of Backspace',
    ],
  ];
  for (const [event, hotKey, shortcut] of cases) {
    // The row is spread last, so that its modifiers replace those of `none`.
    const press = { key: '', ...none, ...event };
    assert.deepEqual(
      [formatCapturedHotKey(press), normalizeKeyboardEvent(press)],
      [hotKey, shortcut],
    );
  }
});
