import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sanitize } from '../morvane-core/settings/sanitize';
import { isTaken, learnInputOf } from './midi-learn';

const control = (deviceId: string) =>
  ({ deviceId, deviceName: deviceId, type: 'note', channel: 1, number: 60 }) as const;
const shortcutsWith = (shortcuts: object) => sanitize({ shortcuts }).shortcuts;

test('a control does one thing, on its own device or on any', () => {
  const anywhere = shortcutsWith({ midi: { go: control('') } });
  const onKeys = shortcutsWith({ midi: { go: control('Keys') } });
  assert.deepEqual(
    [
      isTaken(anywhere, 'undo', control('Pads')),
      isTaken(onKeys, 'undo', control('Pads')),
      isTaken(onKeys, 'undo', control('Keys')),
      isTaken(onKeys, 'go', control('Keys')),
      isTaken(onKeys, 'undo', { ...control('Keys'), type: 'cc' }),
    ],
    [true, false, true, false, false],
  );
});

test('controls are learnt from the chosen input, else from the first that is in use', () => {
  const inputs = [{ id: '7', name: 'Desk' }];
  const chosen = shortcutsWith({
    midiInputId: '3',
    midiInputName: ' desk',
    midi: { go: control('Keys') },
  });
  assert.equal(learnInputOf(chosen, inputs).port, inputs[0]);
  const { id, port } = learnInputOf(shortcutsWith({ midi: { undo: control('Keys') } }), inputs);
  assert.deepEqual([id, port], ['Keys', undefined]);
});
