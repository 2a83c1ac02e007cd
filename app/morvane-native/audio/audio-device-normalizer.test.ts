/*
 * Gives sparse device records to `normalizeAudioDevice` and checks the fallback to `raw`, the
 * defaults and the corrected labels.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AnyRecord } from '../../bridge/request';
import { normalizeAudioDevice } from './audio-device-normalizer';

test('a device takes what it lacks from its native record, and its labels say the right way', () => {
  const input = (labels: AnyRecord) => ({ kind: 'audioinput', ...labels });
  const output = (labels: AnyRecord) => ({ kind: 'audiooutput', ...labels });
  // Case and spacing don't matter to the correction, but "Line Input" stays, since the whole label
  // has to read "Line In".
  const cases: [given: AnyRecord, expected: AnyRecord][] = [
    [{}, { name: 'Unknown Device', kind: 'unknown', channelCount: 0, state: 0 }],
    [
      { deviceName: '', bitsPerSample: 0, raw: { deviceName: 'Desk', bitsPerSample: 24 } },
      { deviceName: 'Desk', bitsPerSample: 24 },
    ],
    [input({ endpointName: ' line  OUT ' }), { endpointName: 'Line In', isInput: true }],
    [output({ endpointName: 'Line In' }), { endpointName: 'Line Out', isOutput: true }],
    [output({ endpointName: 'Line Input' }), { endpointName: 'Line Input' }],
    [input({ professionalName: 'Desk 1 ->line out' }), { professionalName: 'Desk 1 -> Line In' }],
  ];
  for (const [given, expected] of cases) {
    const device = normalizeAudioDevice(given);
    // Laying the expected fields over the device changes nothing when they are right, so a case
    // lists only the fields it is about.
    assert.deepEqual({ ...device, ...expected }, device, JSON.stringify(given));
  }
});
