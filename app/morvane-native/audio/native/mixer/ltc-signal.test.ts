/*
 * Runs the signal into plain arrays and looks at the samples themselves, or has `readLtc` turn
 * them back into timecode. A signal keeps its place between calls of `play`, so a block continues
 * the one before it, and `tell` has to come before `report` is read.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readLtc } from '../../../../../test/support/ltc';
import { LtcSignal } from './ltc-signal';

test('no sample is 0, which readers would count to one half wave or to the next', () => {
  for (const fps of [24_000 / 1001, 24, 25, 30_000 / 1001, 30]) {
    const rate = { actualFps: fps, nominalFps: Math.round(fps), dropFrame: false };
    const report = new Float64Array(2);
    const signal = LtcSignal.of({ ...rate, output: 0, amplitude: 1, startFrame: 0, report });
    const samples = new Float64Array(48_000);
    signal.play(samples.length, [samples]);
    const lowest = samples.reduce((least, level) => Math.min(least, Math.abs(level)), 1);
    assert.ok(lowest > 0.001, `${lowest} at ${fps} frames`);
  }
});

test('timecode counts on in drop frame, over pauses, and from where it is sought', () => {
  const report = new Float64Array(2);
  const rate = { actualFps: 30_000 / 1001, nominalFps: 30, dropFrame: true };
  const signal = LtcSignal.of({ ...rate, output: 0, amplitude: 0.25, startFrame: 1798, report });
  // At this rate a frame lasts 1601.6 samples, so 8010 samples hold five whole frames and end just
  // inside the sixth: 1798 + 5 = 1803.
  const samples = new Float64Array(1602 * 5);
  signal.play(samples.length / 2, [samples.subarray(0, samples.length / 2)]);
  signal.state.paused = true;
  signal.play(1000, [new Float64Array(1000)]);
  signal.state.paused = false;
  signal.play(samples.length / 2, [samples.subarray(samples.length / 2)]);
  const last = ['00:00:59:28', '00:00:59:29'];
  assert.deepEqual(readLtc(samples), [...last, '00:01:00:02', '00:01:00:03', '00:01:00:04']);
  signal.tell();
  assert.equal(report[0], 1803);

  // Drop frame leaves out 2 numbers in 54 minutes of an hour: 108,000 - 108 = 107,892.
  signal.seek(107_892, 1);
  // `play` adds to what the array holds, so the old samples must go first.
  signal.play(samples.length, [samples.fill(0)]);
  signal.tell();
  assert.equal(readLtc(samples)[0], '01:00:00:00');
  assert.equal(report[1], 1);
});
