/*
 * Encodes times as quarter frames and feeds them byte by byte to `readQuarterFrame`, each call
 * taking the decoder that the last one returned. The tests cover both directions, broken rows and
 * the change of the hour.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type MtcDecoder, noMtcYet, readQuarterFrame } from './mtc';

/** The quarter frames of a time, as a device sends them. */
function quarters(h: number, m: number, s: number, f: number, rateCode: number): number[] {
  // The last piece holds the fifth bit of the hour and, above it, the rate code: hour 23 at code 2
  // gives 1 | 4 = 5.
  const digits = [f, f >> 4, s, s >> 4, m, m >> 4, h, (h >> 4) | (rateCode << 1)];
  return digits.map((digit, place) => (place << 4) | (digit & 15));
}

function read(bytes: readonly number[], from: MtcDecoder = noMtcYet) {
  const times: (number | null)[] = [];
  let decoder = from;
  for (const byte of bytes) {
    decoder = readQuarterFrame(decoder, byte);
    times.push(decoder.seconds);
  }
  return times;
}

test('a time is put together from eight pieces in a row, forwards or backwards', () => {
  // Rate code 1 is 25 frames per second, so frame 12 adds 0.48 to 3723 seconds.
  const time = quarters(1, 2, 3, 12, 1);
  assert.deepEqual(read(time), [...Array(7).fill(null), 3723.48]);
  assert.equal(read(time.toReversed()).at(-1), 3723.48);
  assert.equal(read(quarters(23, 59, 59, 29, 2)).at(-1), 86399 + 29 / 29.97);

  // The decoder joins in the middle of a time, one piece gets lost, and the source turns round.
  const [, , third = 0] = time;
  // The row without its third piece breaks off after place 1, so only the last, whole row gives a
  // time.
  const lossy = [...time.slice(4), ...time.filter((piece) => piece !== third), ...time];
  assert.deepEqual(read(lossy).filter((seconds) => seconds !== null).length, 1);
  assert.equal(read([...time.slice(0, 5), ...time.toReversed()]).at(-1), 3723.48);
});

test('around a full hour the time never goes back', () => {
  const bytes: number[] = [];
  // Eight quarter frames last as long as two frames, hence the step of 2.
  for (let frame = 25 * 3590; frame < 25 * 3610; frame += 2) {
    const second = Math.floor(frame / 25);
    const minute = Math.floor(second / 60);
    bytes.push(...quarters(Math.floor(minute / 60), minute % 60, second % 60, frame % 25, 1));
  }
  // The first seven bytes give no time yet. After that the time stays for seven bytes and then
  // grows by 2 / 25 = 0.08 s, below the limit of 0.1.
  const times = read(bytes).slice(7);
  for (const [i, seconds] of times.entries()) {
    const step = (seconds ?? 0) - (times[i - 1] ?? 3590);
    assert.ok(step >= 0 && step < 0.1, `step of ${step} s`);
  }
});
