import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { describe, test } from 'node:test';
import { type RunningTavolen, startTavolen } from '../support/app';
import { newProject, runMenu, startWithShow } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until, untilEqual } from '../support/until';

const CANCEL = 0;
const CLOSE_PROJECT = 1;

describe('a workspace that does not answer', { concurrency: true }, () => {
  test('can be closed when it never acknowledges the close button', async (t) => {
    const app = await startTavolen({ dialogs: [CANCEL, CLOSE_PROJECT] });
    t.after(app.close);
    const workspace = await newProject(app);
    // The newest listener is the only one.
    await workspace.evaluate(() => {
      PageBridge.onAppCloseRequest(() => {});
    });

    await workspace.close({ runBeforeUnload: true });
    await until('the first box', () => boxes(app).length === 1);
    assert.equal(workspace.isClosed(), false);

    await workspace.close({ runBeforeUnload: true });
    await app.page('start');
    await until('the end of the workspace', () => workspace.isClosed());
    assert.equal(boxes(app).length, 2);
  });

  test('can be closed by starting again when it hangs', async (t) => {
    const app = await startTavolen({ dialogs: [CLOSE_PROJECT] });
    t.after(app.close);
    const workspace = await newProject(app);
    const hanging = workspace.evaluate(() => {
      const end = performance.now() + 60_000;
      while (performance.now() < end);
    });
    hanging.catch(() => {});

    await app.secondStart();
    await app.page('start');
    await until('the end of the workspace', () => workspace.isClosed());
    assert.equal(boxes(app).length, 1);
  });
});

test('no way out of a running show ends it without an answer', async (t) => {
  const other = path.join(temporaryFolder(), 'other.tavl');
  writeFileSync(other, '[]');
  const [app, page] = await startWithShow({ cues: [{ type: 'Hold', duration: '10:00' }] });
  t.after(app.close);
  await page.locator('#goBtn').click();
  const cards = page.locator('.running-cue-card');
  await cards.waitFor();
  const question = page.getByRole('dialog');
  const cross = () => page.close({ runBeforeUnload: true });
  const byMenu = (action: string) => () => runMenu(page, action);
  const answer = async (text: string) => {
    await question.getByRole('button', { name: text, exact: true }).click();
  };

  const ways: [title: string, leave: () => Promise<unknown>][] = [
    ['Close Project', cross],
    ['New Project', byMenu('new')],
    ['Open Project', byMenu('open')],
    ['Open Project', () => app.secondStart([other])],
    ['Import Tavolen Package', byMenu('import')],
    ['Close Project', byMenu('closeProject')],
    ['Exit Tavolen', byMenu('exit')],
  ];
  for (const [title, leave] of ways) {
    await leave();
    await question.getByRole('heading', { name: title }).waitFor();
    await question.getByText('Running cues: 1').waitFor();
    // The cross waits for the question that stands. That of Exit is its own, too.
    if (title === 'Exit Tavolen') await cross();
    await answer('Cancel');
    await untilEqual(() => question.count(), 0);
    assert.equal(await cards.count(), 1);
  }
  await page.keyboard.press('Escape');
  await question.getByRole('heading', { name: 'Stop All' }).waitFor();
  await cross();
  await answer('Cancel');
  await question.getByRole('heading', { name: 'Close Project' }).waitFor();
  await answer('Close Project');
  await app.page('start');
});

function boxes(app: RunningTavolen): string[] {
  return app.log.filter((line) => line.startsWith('[dialog] ') && line.includes('Close Project'));
}
