/*
 * Runs the analyses against a bridge that never finds a stored waveform and a clock that the test
 * moves itself. The bridge records the order of the requests and how many overlap, and the test
 * compares these with the results, the lengths and the log.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openShow } from '../../../../test/support/run-show';
import type { PageBridge } from '../../../bridge/page-bridge';
import { PerformanceCacheManager } from '../performance-cache';
import { createAnalyses } from './analyses';

const level = (count: number) => Array(count).fill(0.5);
/**
 * readStoredAnalysis takes only a result with all four of these levels filled.
 */
const levels = { 256: level(256), 1024: level(1024), 4096: level(4096), 16384: level(16384) };

test('two files are looked at at once, the shown one first, each once, also without a cache', async () => {
  const files = ['a', 'b', 'c', 'd', 'broken'].map((name) => `/${name}.wav`);
  const cues = files.map((file, i) => ({ number: `${i}`, type: 'Audio', file }));
  const { services, clock, cue, log } = openShow({ cues });
  const sourceIdentity = { sizeBytes: 1, modifiedMs: 1 };
  const asked: string[] = [];
  let atOnce = 0;
  let most = 0;
  const bridge = {
    onNativeWaveformProgress: () => () => {},
    readWaveformCache: async () => ({ ok: true, hit: false, sourceIdentity }),
    writeWaveformCache: async () => ({ ok: true, path: '' }),
    async analyzeNativeWaveform(path: string) {
      asked.push(path);
      atOnce += 1;
      most = Math.max(most, atOnce);
      // Each analysis lasts a second of the test's clock, so that those begun together overlap.
      await new Promise<void>((resolve) => clock.after(1000, resolve));
      atOnce -= 1;
      return path === '/broken.wav'
        ? { ok: false, code: 'X', error: 'damaged' }
        : { ok: true, duration: 8, sampleRate: 48_000, channels: 2, maxPeak: 1, levels };
    },
  } as unknown as PageBridge;
  const cache = new PerformanceCacheManager(clock);
  cache.configure({ enabled: { waveform: false } });
  const lengths: string[] = [];
  const analyses = createAnalyses({ ...services, bridge }, cache, (key) => lengths.push(key));

  // A view asks again whenever there is news.
  const askAll = () => cues.map(({ number }) => analyses.requestAudioAnalysis(cue(number)));
  // Asking from within the news shows that repeated requests neither queue a file twice nor go
  // round forever.
  analyses.onScan(() => void askAll());
  askAll();
  // a and b are already running by now, so d can only overtake c and the broken file.
  analyses.requestAudioAnalysis(cue('3'), { isShown: true });
  await clock.move(20_000);
  assert.deepEqual(asked, ['/a.wav', '/b.wav', '/d.wav', '/c.wav', '/broken.wav']);
  assert.equal(most, 2);
  assert.deepEqual(askAll().map(Boolean), [true, true, true, true, false]);
  assert.deepEqual(analyses.getScan(cue('4')), { state: 'failed', error: 'X: damaged' });
  assert.equal(lengths.length, 4);
  // The four finished files share one line, because the lines are written when the queue has run
  // empty.
  assert.deepEqual(log, [
    'Waveform cache ready: 4 files',
    'Native waveform failed: /broken.wav: X: damaged',
  ]);
});
