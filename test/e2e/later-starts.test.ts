/*
 * Starts the application again while it is already starting, running, quitting or frozen, and
 * checks which process survives and what it shows. A later start normally hands its show to the
 * first process and exits with code 0, so the tests watch exit codes together with the one
 * workspace window. Show files are named relative to a common working folder, which has to be set
 * before any test runs.
 */
import assert from 'node:assert/strict';
import { symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { before, test } from 'node:test';
import type { Page } from 'playwright-core';
import { startTavolen } from '../support/app';
import { processesOf } from '../support/processes';
import { leaveBy } from '../support/steps';
import { processFolder } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

// The operator types the names of shows in the folder where they lie.
before(() => {
  const folder = temporaryFolder();
  for (const name of ['First', 'Second', 'Third']) {
    writeFileSync(path.join(folder, `${name}.tavl`), '[]');
  }
  // Changes the folder of the whole test process. The relative names in the tests and path.resolve
  // in the helper below both depend on it.
  process.chdir(folder);
});

test('later starts bring their shows, during start-up too', processFolder, async (t) => {
  const userData = temporaryFolder();
  const app = await startTavolen({ userData, args: ['First.tavl'] });
  t.after(app.close);

  // More than one process means that the start is under way, while no window has been awaited yet.
  // The second start is therefore not awaited either until the workspace is there.
  await until('the browser', () => processesOf(userData).length > 1);
  const duringStartUp = app.secondStart(['Second.tavl']);
  const workspace = await app.page('workspace');
  assert.equal((await duringStartUp).code, 0);
  await opened(workspace, 'Second');

  assert.equal((await app.secondStart(['Third.tavl'])).code, 0);
  await opened(workspace, 'Third');
  // Both later shows were opened in the window that was there, and no further one came.
  assert.equal(workspace.context().pages().length, 1);
});

test('a start with the show that is running brings its window and stops nothing', async (t) => {
  // An hour is long enough for the cue to run through both later starts, so its end cannot be
  // mistaken for a stop.
  writeFileSync('Running.tavl', JSON.stringify([{ type: 'Hold', duration: '01:00:00' }]));
  const app = await startTavolen({ args: ['Running.tavl'] });
  t.after(app.close);
  const workspace = await app.page('workspace');
  await opened(workspace, 'Running');
  await workspace.locator('#goBtn').click();
  const running = workspace.locator('#statusRunningCount');
  await running.getByText('1').waitFor();

  // As by other letters on Windows, or by another drive letter.
  symlinkSync('Running.tavl', 'Link.tavl');
  // The index counts the messages expected so far: nth(0) for the first start and nth(1) for the
  // second. Without it, the first message would satisfy the wait for the link as well.
  for (const [times, name] of ['Running.tavl', 'Link.tavl'].entries()) {
    assert.equal((await app.secondStart([name])).code, 0);
    const said = workspace.locator('#drawer').getByText('Running.tavl is open already');
    await said.nth(times).waitFor({ state: 'attached' });
  }
  assert.match((await running.textContent()) ?? '', /1/);
});

test('of several starts at once one becomes the application and gets every show', async (t) => {
  const app = await startTavolen({ args: ['First.tavl'] });
  t.after(app.close);
  // Any of the three processes may win, so all of them report their exit code here. The winner
  // keeps running, which leaves two codes.
  const codes: number[] = [];
  app.exited.then((code) => codes.push(code));
  for (const show of ['Second.tavl', 'Third.tavl']) {
    app.secondStart([show]).then(({ code }) => codes.push(code));
  }

  const workspace = await app.page('workspace');
  await until('three shows', async () => {
    const reply = await workspace.evaluate(() => PageBridge.getStartupCommand());
    return reply.ok && reply.command?.number === 3;
  });
  await until('the end of the other starts', () => codes.length === 2);
  assert.deepEqual(codes, [0, 0]);
  assert.equal(workspace.context().pages().length, 1);
});

test('a start while the application quits waits for its end and starts anew', async (t) => {
  const app = await startTavolen();
  t.after(app.close);
  // Left pending on purpose: the next start has to fall between the first line of the shutdown and
  // the end of the process.
  const leaving = leaveBy(await app.page('start'), 'Exit');
  await until('the shutdown', () => app.log.some((line) => line.startsWith('[shutdown]')));
  app.secondStart();
  await leaving;
  // The old process has ended by now, so the start page that is awaited next belongs to the new
  // one.
  assert.equal(await app.exited, 0);
  await app.page('start');
});

test('a start says so when the running application hangs', processFolder, async (t) => {
  const userData = temporaryFolder();
  const app = await startTavolen({ userData });
  t.after(app.close);
  await app.page('start');
  const main = processesOf(userData).find(({ command }) => command.includes('main/main.js'));
  assert.ok(main);
  // SIGSTOP freezes the process without ending it. It still exists for the second start but cannot
  // answer.
  process.kill(main.id, 'SIGSTOP');
  try {
    const { code, log } = await app.secondStart();
    assert.equal(code, 1);
    assert.match(log.join('\n'), /^\[dialog\] .*Tavolen is running already, but hangs/m);
  } finally {
    // Resumes the process even when a check has failed, since a frozen one could not react to the
    // closing that follows the test.
    process.kill(main.id, 'SIGCONT');
  }
});

/**
 * The name is given without its extension. That is enough, as hasText looks for a part of the
 * text.
 */
async function opened(workspace: Page, show: string): Promise<void> {
  await workspace.locator('#drawer', { hasText: `Show loaded: ${path.resolve(show)}` }).waitFor();
}
