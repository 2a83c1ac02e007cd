import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHandClock } from '../../../test/support/clock';
import type { ReadProject } from '../shows/show-files';
import { createProjectOpener } from './open-project';
import type { WorkspaceCommand } from './startup-command';

test('a show that comes when another was asked for is not opened', async () => {
  const clock = createHandClock();
  const drives = new Map<string, (read: ReadProject) => void>();
  const opened: WorkspaceCommand[] = [];
  const opener = createProjectOpener({
    clock,
    windows: { createMainWorkspace: async (command) => void opened.push(command) },
    readProjectFile: (path) => new Promise((answer) => drives.set(path, answer)),
  });
  const open = (path: string) => opener.openMorvaneProjectFromShell(path, 'test');
  const late = open('/silent/a.tavl');
  const other = open('/b.tavl');
  await clock.move(5000);
  drives.get('/b.tavl')?.({ ok: true, path: '/b.tavl', data: '[]' });
  assert.deepEqual(await other, { ok: true, path: '/b.tavl' });
  drives.get('/silent/a.tavl')?.({ ok: true, path: '/silent/a.tavl', data: '[]' });
  assert.equal((await late).ok, false);

  // Nobody wants to read any more why it can't be opened.
  const silent = open('/silent/a.tavl');
  await opener.openNewProject('test');
  drives.get('/silent/a.tavl')?.({ ok: false, error: 'The drive does not answer.' });
  const refused = await silent;
  assert.ok(!refused.ok && refused.isLate);
  assert.deepEqual(opened, [
    { type: 'open-project', source: 'test', path: '/b.tavl', data: '[]', waitedMs: 5000 },
    { type: 'new', source: 'test' },
  ]);
});
