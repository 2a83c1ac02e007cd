import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LtcSignal } from './ltc-signal';

/** Reads the time of each whole frame from the lengths of the half waves. */
function read(samples: Float64Array): string[] {
  const edges: number[] = [];
  for (let i = 1; i < samples.length; i += 1) {
    if (Math.sign(samples[i] ?? 0) !== Math.sign(samples[i - 1] ?? 0)) edges.push(i);
  }
  let bits = '';
  for (let i = 1; i < edges.length; i += 1) {
    const short = (edges[i] ?? 0) - (edges[i - 1] ?? 0) < 16;
    bits += short ? '1' : '0';
    if (short) i += 1;
  }
  return [...bits.matchAll(/([01]{64})0011111111111101/g)].map(([, frame = '']) => {
    const number = (from: number, length: number) =>
      Number.parseInt([...frame.slice(from, from + length)].reverse().join(''), 2);
    const digits = [56, 48, 40, 32, 24, 16, 8, 0].map((from) =>
      number(from, from % 16 === 0 ? 4 : from === 56 || from === 8 ? 2 : 3),
    );
    return digits.join('').replace(/(..)(?=.)/g, '$1:');
  });
}

test('timecode counts on in drop frame, over pauses, and from where it is sought', () => {
  const report = new Float64Array(2);
  const rate = { actualFps: 30_000 / 1001, nominalFps: 30, dropFrame: true };
  const signal = new LtcSignal({ ...rate, output: 0, amplitude: 0.25, startFrame: 1798, report });
  const samples = new Float64Array(1602 * 5);
  signal.play(samples.length / 2, [samples.subarray(0, samples.length / 2)]);
  signal.paused = true;
  signal.play(1000, [new Float64Array(1000)]);
  signal.paused = false;
  signal.play(samples.length / 2, [samples.subarray(samples.length / 2)]);
  const last = ['00:00:59:28', '00:00:59:29'];
  assert.deepEqual(read(samples), [...last, '00:01:00:02', '00:01:00:03', '00:01:00:04']);
  assert.equal(report[0], 1803);

  signal.seek(107_892, 1);
  signal.play(samples.length, [samples.fill(0)]);
  assert.equal(read(samples)[0], '01:00:00:00');
  assert.equal(report[1], 1);
});
