import assert from 'node:assert/strict';
import { test } from 'node:test';
import { judgeKey } from './page-keys';

test('keys type, edit or belong to the View menu, and steer no browser', () => {
  const cases: [keys: string, elsewhere: string, onMac: string][] = [
    ['a', 'keep', 'keep'],
    ['F5', 'refuse', 'refuse'],
    ['F11', 'F11', 'F11'],
    ['Alt F4', 'keep', 'keep'],
    ['Alt ArrowLeft', 'refuse', 'keep'],
    ['Control c', 'keep', 'keep'],
    ['Control ؤ', 'keep', 'keep'],
    ['Control Backspace', 'keep', 'keep'],
    ['Control n', 'refuse', 'keep'],
    ['Control w', 'refuse', 'keep'],
    ['Control +', 'Ctrl+Plus', 'keep'],
    ['Control 0', 'Ctrl+0', 'keep'],
    ['Control Alt @', 'keep', 'keep'],
    ['Control Shift Delete', 'refuse', 'keep'],
    ['Control Shift I', 'refuse', 'keep'],
    ['Meta c', 'keep', 'keep'],
    ['Meta n', 'keep', 'refuse'],
    ['Meta w', 'keep', 'keep'],
    ['Meta =', 'keep', 'Ctrl+Plus'],
    ['Meta Alt i', 'refuse', 'refuse'],
  ];
  for (const [keys, elsewhere, onMac] of cases) {
    const held = keys.split(' ');
    const press = {
      key: held.pop() ?? '',
      code: keys.endsWith('ؤ') ? 'KeyC' : '',
      ctrlKey: held.includes('Control'),
      altKey: held.includes('Alt'),
      metaKey: held.includes('Meta'),
      shiftKey: held.includes('Shift'),
    };
    assert.equal(judgeKey(press, false), elsewhere, keys);
    assert.equal(judgeKey(press, true), onMac, `${keys} on a Mac`);
  }
});
