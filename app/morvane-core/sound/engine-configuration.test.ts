import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { StreamStatus } from '../../bridge/requests/sound-stream';
import { getAudioConfigurationActualFromStatus } from './engine-configuration';

test('what an engine runs with is read from its status', () => {
  const asked = { sampleRate: 96_000, bufferSize: 512 };
  const cases: [status: StreamStatus, ok: boolean, text: string, rate: number, size: number][] = [
    [{ status: '', ok: true }, true, 'Ready', 96_000, 512],
    [{ status: '', ok: false }, false, 'Configuration Incomplete', 96_000, 512],
    [{ status: 'stream_open', ok: true, sampleRate: 44_100 }, true, 'stream_open', 44_100, 512],
    [{ status: '', ok: true, sampleRate: 0, bufferSize: 128 }, true, 'Ready', 48_000, 128],
  ];
  for (const [status, ok, text, sampleRate, bufferSize] of cases) {
    const actual = getAudioConfigurationActualFromStatus(status, asked);
    assert.deepEqual(
      [actual.ok, actual.status, actual.sampleRate, actual.bufferSize],
      [ok, text, sampleRate, bufferSize],
    );
  }
});
