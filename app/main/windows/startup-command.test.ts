import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ReadProject } from '../shows/show-files';
import { createPendingStartupCommand } from './startup-command';

test('after a crash the page gets the file as it is by then, or an error, never the old text', async () => {
  let file: ReadProject = { ok: true, path: '/a.tavl', data: 'saved since' };
  const pending = createPendingStartupCommand(async () => file);
  const opened = { type: 'open-project', source: 'test', path: '/a.tavl', waitedMs: 0 } as const;
  pending.set({ ...opened, data: 'as opened' });

  const first = { ok: true, command: { ...opened, data: 'as opened', number: 1 } };
  assert.deepEqual(await pending.answer(), first);
  pending.expire();
  const fresh = { ok: true, command: { ...opened, data: 'saved since', number: 1 } };
  assert.deepEqual(await pending.answer(), fresh);
  pending.expire();
  file = { ok: false, error: 'gone' };
  assert.deepEqual(await pending.answer(), file);
  file = { ok: true, path: '/b.tavl', data: 'opened since' };
  pending.follow({ path: '/b.tavl', cueKeys: ['Q'] });
  assert.deepEqual(pending.cueKeys(), ['Q']);
  pending.expire();
  assert.deepEqual(pending.cueKeys(), []);
  const open = {
    type: 'open-project',
    source: 'page-restart',
    path: '/b.tavl',
    number: 1,
    waitedMs: 0,
  };
  assert.deepEqual(await pending.answer(), {
    ok: true,
    command: { ...open, data: 'opened since' },
  });
  pending.follow({ path: null, cueKeys: [] });
  pending.expire();
  assert.deepEqual(await pending.answer(), { ok: true, command: null });
  pending.set({ type: 'new', source: 'test' });
  const next = { ok: true, command: { type: 'new', source: 'test', number: 2 } };
  assert.deepEqual(await pending.answer(), next);
});
