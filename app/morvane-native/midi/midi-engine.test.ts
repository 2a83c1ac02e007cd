import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import path from 'node:path';
import test from 'node:test';
import { temporaryFolder } from '../../../test/support/temporary-folder';
import type { MidiMessage, MtcStart } from '../../bridge/requests/midi';
import { loadNativeMidi } from './index';
import type { MidiModule, NativeMessage } from './module';

/** The wrapper over a module that offers these operations. */
function loadOver(operations: Partial<MidiModule>) {
  const folder = temporaryFolder();
  const file = path.join(folder, 'native/morvane-midi.cjs');
  mkdirSync(path.dirname(file));
  writeFileSync(file, '');
  Object.assign(createRequire(import.meta.url)(file), operations);
  return loadNativeMidi(folder);
}

test('without the module nothing can be sent, and closing succeeds', () => {
  const midi = loadNativeMidi('/nowhere');
  const noModule = { ok: false, error: 'Native MIDI module is unavailable.' };
  const nothingToEnd = { ok: true, skipped: true };
  assert.deepEqual(midi.listOutputs(), []);
  assert.deepEqual(midi.sendMessage('a', [0x90, 1, 1]), noModule);
  assert.deepEqual(midi.closeAllInputs(), nothingToEnd);
  assert.deepEqual(midi.stopMtcOutput(1), nothingToEnd);
  assert.deepEqual(midi.startMtcOutput({}), {
    ok: false,
    error: 'Native MTC output is unavailable.',
  });
});

test('a module that fails is answered for, and what passes it is normalized', () => {
  const heard: MidiMessage['data'][] = [];
  let tell = (_message: NativeMessage) => {};
  let started: MtcStart | undefined;
  const midi = loadOver({
    openOutput: (id) => ({ ok: true, deviceId: id, deviceName: id }),
    sendMessage() {
      throw new Error('The cable is out.');
    },
    setMessageCallback: (callback) => {
      tell = callback;
    },
    startMtcOutput: (options) => {
      started = options;
      return { ok: true };
    },
  });
  assert.deepEqual(midi.sendMessage('a', [0x90, 1, 1]), { ok: false, error: 'The cable is out.' });

  midi.onMessage(({ data }) => heard.push(data));
  for (const data of [
    [0x90, 60],
    [300, -5, 1, 2],
  ]) {
    tell({ deviceId: 'a', deviceName: 'a', timestamp: 1, data });
  }
  assert.deepEqual(heard, [
    [144, 60, 0],
    [255, 0, 1],
  ]);

  midi.startMtcOutput({ sessionId: 1, deviceId: 'a' });
  const { actualFps, nominalFps, mtcRateCode } = started ?? {};
  assert.deepEqual([actualFps, nominalFps, mtcRateCode], [30, 30, 0]);
});
