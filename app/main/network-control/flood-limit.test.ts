/*
 * Drives the limiter with a clock moved by hand, so that thirty seconds of traffic from several
 * senders are judged without waiting.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../test/support/clock';
import { createFloodLimit } from './flood-limit';

test('a flood is held back and named, and neither a busy second nor another sender is one', async () => {
  const clock = createHandClock();
  const warnings: string[] = [];
  const mayPass = createFloodLimit(clock, (text) => warnings.push(text));
  const passed = (sender: string, count: number, bytes = 20) =>
    Array.from({ length: count }, () => mayPass(sender, bytes)).filter(Boolean).length;

  assert.equal(passed('desk', 5000), 5000);
  let flood = 0;
  for (let second = 0; second < 30; second += 1) {
    flood += passed('tablet', 20_000);
    assert.equal(passed('desk', 1000), 1000);
    await clock.move(1000);
  }
  // The full allowance of 6000 and 29 refills of 2000 let 64,000 through, just under this bound of
  // 66,000.
  assert.ok(flood <= 2000 * 33, `${flood} passed`);
  assert.ok(passed('pad', 20_000, 60_000) < 100);
  // Reports come due at 10, 20 and 30 seconds; the first call to `pad` sets off the last.
  assert.equal(warnings.length, 3);
  assert.match(warnings[0] ?? '', /dropped \d+ from tablet$/);
});
