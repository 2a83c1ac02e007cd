/*
 * Checks that later starts wait until the windows are known, then run in the order they came, and
 * that one that fails doesn't stop those behind it.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout } from 'node:timers/promises';
import { createHandClock } from '../../test/support/clock';
import { createLaterStarts } from './later-start';

test('later starts wait for the first window and are served one after the other', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'later-start-'));
  t.after(() => rmSync(folder, { recursive: true }));
  for (const name of ['a.tavl', 'b.tavl', 'c.tavl']) writeFileSync(join(folder, name), '');

  const done: string[] = [];
  const laterStarts = createLaterStarts(createHandClock());
  const serve = (...args: string[]) => laterStarts.serve({ args, folder });
  // The rejection of the second start is turned into text, so that `Promise.all` waits for all
  // four.
  const outcomes = Promise.all([
    serve('a.tavl'),
    serve('b.tavl').catch(String),
    serve(),
    serve('c.tavl'),
  ]);
  await setTimeout(10);
  assert.equal(done.length, 0);

  laterStarts.firstWindowDecided({
    async openShow(path) {
      // The first show is the slowest: served side by side, the others would be noted before it.
      await setTimeout(path.endsWith('a.tavl') ? 20 : 0);
      if (path.endsWith('b.tavl')) throw new Error('No window');
      done.push(path);
      return path.endsWith('a.tavl') ? { ok: true } : { ok: false, error: 'Torn' };
    },
    async bringToFront() {
      done.push('front');
    },
  });
  assert.deepEqual(await outcomes, [
    { ok: true },
    'Error: No window',
    { ok: true },
    { ok: false, error: 'Torn' },
  ]);
  // The second start threw before it was noted; the last one is listed although its outcome is a
  // failure.
  assert.deepEqual(done, [join(folder, 'a.tavl'), 'front', join(folder, 'c.tavl')]);
});
