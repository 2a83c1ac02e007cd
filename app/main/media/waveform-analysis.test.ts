/*
 * Runs the waveform analysis on generated sound files with a real engine and the system clock. The
 * tests share one analysis and one page, and the progress told to that page gathers in `told`.
 * They check the levels and their scale, the end of an analysis together with its page, and the
 * refusal of paths that aren't files.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { makeMedia } from '../../../test/support/media';
import { startMedia } from '../../../test/support/media-engine';
import type { WaveformProgress } from '../../bridge/requests/media';
import { createSystemClock } from '../../morvane-core/clock';
import { createWaveformAnalysis } from './waveform-analysis';

const page = { id: 1, kind: 'workspace' } as const;
const told: WaveformProgress[] = [];
const waveforms = createWaveformAnalysis({
  clock: createSystemClock(),
  analyse: startMedia().analyse,
  tellProgress: (_page, progress) => told.push(progress),
});

test('a waveform shows each channel, and single swings of a short sound', async () => {
  const file = await makeMedia({ type: 'wav', seconds: 1, sound: ['silence', 100] });
  const waveform = await waveforms.analyzeNativeWaveform(page, file, 'bell');
  assert.ok(waveform.ok, JSON.stringify(waveform));
  assert.ok(Math.abs(waveform.maxPeak - 0.5) < 0.001);
  assert.equal(waveform.duration, 1);
  const { 256: coarse, 16384: fine } = waveform.levels;
  assert.equal(coarse.length, 256);
  assert.equal(fine.length, 16_384);
  // Amplitudes are fractions of `maxPeak`, so 0.5 here means half of the loudest sample. One
  // second in 256 parts gives about 3.9 ms to a part.
  assert.ok(Math.min(...coarse) > 0.5, 'each part holds a swing');
  assert.ok(fine.filter((amplitude) => amplitude < 0.1).length > 500, 'each swing goes through 0');
  // `told` keeps growing, and its last entry is the final state, which is told before the answer
  // resolves.
  const { requestId, filePath, state, progress } = told.at(-1) ?? {};
  assert.deepEqual([requestId, filePath, state, progress], ['bell', file, 'completed', 1]);
});

test('the analysis that a page waits for ends with the page', async () => {
  const file = await makeMedia({ type: 'wav', seconds: 1, sound: ['silence', 100] });
  // Not awaited, on purpose: the call registers its analysis with the page before it first waits,
  // so `pageGone` on the next line already finds it.
  const answer = waveforms.analyzeNativeWaveform(page, file, '');
  waveforms.pageGone(page);
  const waveform = await answer;
  assert.equal(!waveform.ok && waveform.code, 'NATIVE_WAVEFORM_CANCELLED');
});

test('what is no file is never decoded: some names would keep the decoder waiting', async () => {
  const cases = { '/no/such/CON.mp3': /was not found/, '/dev/zero': /is not a file/ };
  for (const [file, why] of Object.entries(cases)) {
    const waveform = await waveforms.analyzeNativeWaveform(page, file, '');
    assert.match(waveform.ok ? '' : waveform.error, why);
  }
});
