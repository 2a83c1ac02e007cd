import assert from 'node:assert/strict';
import path from 'node:path';
import test from 'node:test';
import { until } from '../../../test/support/until';
import type { MidiMessage } from '../../bridge/requests/midi';
import { createSystemClock } from '../../morvane-core/clock';

const LOOPBACK = 'Tavolen Loopback';
const threads = path.resolve('build/app/morvane-native/midi/native/build/Release');

test('where the MIDI library has no binary, the loopback ports carry all there is', async () => {
  process.dlopen = () => {
    throw new Error('There is no binary for this machine.');
  };
  const { createMidiEngine } = await import('./midi-engine');
  const midi = createMidiEngine(threads, createSystemClock());
  const ids = [...midi.listInputs(), ...midi.listOutputs()].map(({ id }) => id);
  assert.deepEqual(ids, [LOOPBACK, LOOPBACK]);

  const heard: MidiMessage['data'][] = [];
  midi.onMessage(({ data }) => heard.push(data));
  assert.ok(midi.openInput(LOOPBACK).ok);
  assert.deepEqual(midi.sendMessage(LOOPBACK, [0xc0, 5]), { ok: true });
  assert.ok(midi.startMtcOutput({ sessionId: 1, deviceId: LOOPBACK }).ok);
  await until('the time code', () => heard.length > 2);
  // What is shorter than three bytes ends in zeros, and what is longer is cut.
  assert.deepEqual(heard.slice(0, 3), [
    [0xc0, 5, 0],
    [0xf0, 0x7f, 0x7f],
    [0xf1, 0, 0],
  ]);
  // The open ports are looked after, which would keep the test from ending.
  midi.closeAllInputs();
  midi.closeAllOutputs();
});
