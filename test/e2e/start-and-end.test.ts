import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { test } from 'node:test';
import { startTavolen } from '../support/app';
import { markedEnvironment, processesOf } from '../support/processes';
import { startProgram } from '../support/program';
import { leaveBy, newProject } from '../support/steps';
import { processFolder } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

test('New Project leads to the workspace, its close button back, and Exit ends', async (t) => {
  const app = await startTavolen();
  t.after(app.close);

  const workspace = await newProject(app);
  await workspace.close({ runBeforeUnload: true });
  const start = await app.page('start');
  await until('the end of the workspace', () => workspace.isClosed());

  await leaveBy(start, 'Exit');
  assert.equal(await app.exited, 0);
});

test('a killed main process leaves nothing running', processFolder, async (t) => {
  const userData = temporaryFolder();
  const app = await startTavolen({ userData });
  t.after(app.close);
  await app.page('start');

  const main = processesOf(userData).find(({ command }) => command.includes('main.js'));
  assert.ok(main);
  process.kill(main.id, 'SIGKILL');
  await until('the end of the browser', () => processesOf(userData).length === 0);
});

test(
  'the program fails when its browser dies, so that it can be started again',
  processFolder,
  async (t) => {
    const userData = temporaryFolder();
    const app = await startTavolen({ userData });
    t.after(app.close);
    await app.page('start');

    const browser = processesOf(userData).find(
      ({ command }) => command.includes('--remote-debugging-pipe') && !command.includes('--type='),
    );
    assert.ok(browser);
    process.kill(browser.id, 'SIGKILL');
    assert.equal(await app.exited, 1);
  },
);

test('quitting waits for the log, which keeps a line of 24000 characters whole', async (t) => {
  const userData = temporaryFolder();
  writeFileSync(
    path.join(userData, 'settings.json'),
    JSON.stringify({ advanced: { logging: { enableLogging: true } } }),
  );
  const app = await startTavolen({ userData });
  t.after(app.close);

  const entry = { type: 'note', phase: 'test', at: '2026-03-01', process: 'main', text: '' };
  entry.text = 'ö'.repeat(24000 - JSON.stringify(entry).length);
  const start = await app.page('start');
  const asked = start.evaluate((entry) => {
    PageBridge.writeWatchdogLog(entry);
    PageBridge.quitApp();
  }, entry);
  asked.catch(() => {}); // the page may end before it has told that it asked
  await app.exited;

  const folder = path.join(userData, 'logs', 'watchdog');
  const [today = ''] = await readdir(folder);
  assert.equal(await readFile(path.join(folder, today), 'utf8'), `${JSON.stringify(entry)}\n`);
});

test('without test support no debugging port opens', processFolder, async (t) => {
  const home = temporaryFolder();
  const program = startProgram(['--remote-debugging-port=0'], {
    ...markedEnvironment(home),
    HOME: home,
    XDG_CONFIG_HOME: undefined,
    DISPLAY: undefined,
    WAYLAND_DISPLAY: undefined,
  });
  t.after(async () => {
    program.quit();
    await program.exited;
  });
  const browser = await until('a page', () => {
    const commands = processesOf(home).map(({ command }) => command);
    return commands.some((command) => command.includes('--type=renderer')) && commands;
  });
  // The switch stands behind the name of the main process alone.
  assert.equal(browser.filter((line) => line.includes('--remote-debugging-port')).length, 1);
});
