/*
 * Tries the cache with a clock that is moved by hand, so that delays pass without real waiting.
 * Each test makes its own manager, and judges by what was disposed of, what is still there and
 * which work ran.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../test/support/clock';
import { PerformanceCacheManager } from './performance-cache';

const MB = 1024 * 1024;

test('what was used last stays, what is in use stays anyway', () => {
  const cache = new PerformanceCacheManager(createHandClock());
  // Zero is raised to the lowest limit, 128 MB: two entries of 50 MB fit, a third makes 150 and
  // one has to go.
  cache.configure({ maxCacheSizeMb: 0 });
  const gone: string[] = [];
  const add = (key: string, inUse = 0) =>
    cache.set('waveform', key, key, { sizeBytes: 50 * MB, inUse, dispose: () => gone.push(key) });
  add('held', 1);
  add('old');
  add('new');
  assert.deepEqual(gone, ['old']);
  add('newer');
  assert.deepEqual([gone, cache.stats().entries], [['old', 'new'], 2]);

  assert.deepEqual([cache.clear().deferred, cache.has('waveform', 'held')], [1, true]);
  // The clear above only marked this entry, so the end of its last use removes it.
  cache.releaseInUse('waveform', 'held');
  assert.equal(cache.has('waveform', 'held'), false);
});

test('a category that is off serves nothing, nor do those that follow it', () => {
  const cache = new PerformanceCacheManager(createHandClock());
  cache.set('mediaProbe', 'a', 1);
  cache.configure({ enabled: { video: false, mediaProbe: true } });
  // `mediaProbe` goes by the switch of `video`; its own `true` counts for nothing.
  assert.equal(cache.get('mediaProbe', 'a'), undefined);
  assert.equal(cache.has('mediaProbe', 'a'), true);
  assert.equal(cache.set('video', 'b', 2), 2);
  assert.equal(cache.has('video', 'b'), false);
});

test('jobs of one key run once, and those ahead of need only as long as they may', async () => {
  const clock = createHandClock();
  const cache = new PerformanceCacheManager(clock);
  const ran: string[] = [];
  const schedule = (key: string, work: string, required: boolean) =>
    cache.schedule(key, () => void ran.push(work), { required, delayMs: 40 });
  schedule('must', 'first', true);
  await clock.move(5);
  // Joins the job that has waited since 0 and is due at 40, so 'second' never runs.
  schedule('must', 'second', true);
  const dropped = schedule('may', 'third', false);
  cache.setBackgroundEnabled(false);
  await clock.move(35);
  assert.deepEqual(ran, ['first']);
  assert.deepEqual(await dropped, { skipped: true });
  assert.deepEqual(await schedule('may', 'fourth', false), { skipped: true });
});
