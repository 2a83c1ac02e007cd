/*
 * Readies one voice per engine for a cue that has an object URL and no path, with a main decoder
 * that fails if touched, and checks that the page's decode cache supplied the sound both times.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import { PASS_RATE } from '../../../morvane-core/sound/passes';
import type { OutputStream } from '../engines/output-stream';
import { createReadyVoice } from './ready-voice';
import { CueVoice } from './voices';

test('a file that the page alone has is decoded there, on either engine', async () => {
  const dropped = { file: 'from an archive.wav', fileObjectUrl: 'blob:1', durationSeconds: 2 };
  const { services, clock, cue } = openShow({ cues: [{ number: '1', type: 'Audio', ...dropped }] });
  services.playback.playCue(cue('1'));
  const active = services.playback.getActiveCue(cue('1')) ?? assert.fail();
  const loaded: number[] = [];
  const readyVoice = createReadyVoice(services, {
    stream: {
      sampleRate: PASS_RATE,
      device: null,
      join: async () => {},
    } as unknown as OutputStream,
    decoder: { ready: () => assert.fail(), take: () => assert.fail() },
    decodeCache: {
      // Eight samples in two channels are four frames. The rate equals the stream's, so
      // `readyVoice` has no reason to decode a second time.
      get: async () => ({
        buffer: new Float32Array(8),
        sampleRate: PASS_RATE,
        channels: 2,
        frameCount: 4,
        duration: 4 / PASS_RATE,
      }),
      clear() {},
    },
    loadVoice: async (_voice, _wanted, { frameCount }) => void loaded.push(frameCount),
    aheadOfGo: { isForcedBounded: () => false, isWhole: () => true },
  });
  for (const engine of ['wasapi', 'asio'] as const) {
    await readyVoice(new CueVoice(active, engine, 1, clock.now()), 0);
  }
  // One load per engine, each with the four frames of the page's buffer.
  assert.deepEqual(loaded, [4, 4]);
});
