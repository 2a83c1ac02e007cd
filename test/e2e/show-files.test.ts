/*
 * Starts the application on show files and checks which show stays open, and what is on the disk,
 * when opening or saving goes wrong. Each test writes its files first and hands over their paths,
 * either as arguments or as the answers that file dialogs will give. It then compares the cue
 * names in the table and waits for messages in the log. The dialog answers are listed in the order
 * in which the menu entries are run.
 */
import assert from 'node:assert/strict';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { startTavolen } from '../support/app';
import { processesOf } from '../support/processes';
import { runMenu } from '../support/steps';
import { processFolder } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until, untilEqual } from '../support/until';

test('a show stays open and unharmed until another one really takes its place', async (t) => {
  const folder = temporaryFolder();
  const [gala, other, damaged] = ['Gala', 'Other', 'Damaged'].map((name) =>
    path.join(folder, `${name}.tavl`),
  ) as [string, string, string];
  writeFileSync(gala, JSON.stringify([{ name: 'Overture' }]));
  writeFileSync(other, JSON.stringify([{ name: 'Other' }]));
  // The text breaks off inside a string, so it can't be parsed as JSON.
  writeFileSync(damaged, '{"cues": [{"name": "Ove');
  // A folder already has the name that Save As is given, so no file can be written there.
  const folderInTheWay = path.join(folder, 'Folder.tavl');
  mkdirSync(folderInTheWay);
  const app = await startTavolen({ args: [gala], dialogs: [damaged, folderInTheWay] });
  t.after(app.close);
  const page = await app.page('workspace');
  await rowsAre(page, ['Overture']);

  await runMenu(page, 'open');
  await logged(page, `${damaged} is cut off`);
  await rowsAre(page, ['Overture']);
  // From here on the show holds a cue that is not in its file, which is why opening another show
  // brings up a question.
  await page.getByRole('button', { name: 'Hold', exact: true }).click();
  await runMenu(page, 'saveAs');
  await logged(page, 'Save error');

  const openOther = async (answer: string) => {
    // The second start is awaited only after the click. Waiting for it first could block, as
    // nothing would answer the dialog.
    const start = app.secondStart([other]);
    await page.getByRole('dialog').getByRole('button', { name: answer }).click();
    await start;
  };
  await openOther('Cancel');
  // The failed Save As must not have changed where the show belongs, so Save still writes to Gala.
  await runMenu(page, 'save');
  await logged(page, `Saved show to ${gala}`);
  await rowsAre(page, ['Overture', 'Hold Cue 1']);
  await page.getByRole('button', { name: 'Hold', exact: true }).click();
  await openOther('Open Project');
  await rowsAre(page, ['Other']);
  // Three cues were in the table when Other replaced them, but the last was added after the save.
  // The file therefore holds two, now under "cues" instead of as a bare list.
  assert.equal(JSON.parse(readFileSync(gala, 'utf8')).cues.length, 2);
});

test('shows do not write over settings that cannot be read', async (t) => {
  const userData = temporaryFolder();
  const settings = path.join(userData, 'settings.json');
  const half = '{"recovery": {"interv';
  writeFileSync(settings, half);
  const show = path.join(userData, 'Gala.tavl');
  writeFileSync(show, JSON.stringify([{ name: 'Overture' }]));
  const app = await startTavolen({ userData, args: [show] });
  t.after(app.close);
  const page = await app.page('workspace');
  await rowsAre(page, ['Overture']);
  await runMenu(page, 'new');
  await rowsAre(page, []);
  // The half text must outlast both the opening of a show and the making of a new one. Settings
  // written from defaults would have replaced it.
  assert.equal(readFileSync(settings, 'utf8'), half);
});

/**
 * Waits until the table holds exactly these names in this order. An empty list means that no row
 * is left.
 */
async function rowsAre(page: Page, names: readonly string[]): Promise<void> {
  const rows = page.locator('#cueTableBody .cue-name-text');
  await untilEqual(() => rows.allTextContents(), [...names]);
}

/** The log may be out of sight. */
async function logged(page: Page, text: string): Promise<void> {
  // The whole drawer is searched, so a text that was logged earlier passes at once. Callers need
  // one that only the awaited step can write.
  await page.locator('#drawer', { hasText: text }).waitFor({ state: 'attached' });
}

test(
  'a drive that answers late stops no cue and holds up no other show',
  processFolder,
  async (t) => {
    const [userData, folder] = [temporaryFolder(), temporaryFolder()];
    const [gala, late, copy] = ['Gala', 'Late', 'Copy'].map((name) =>
      path.join(folder, `${name}.tavl`),
    ) as [string, string, string];
    // An hour is long enough for the cue to be running still at each check below.
    writeFileSync(gala, JSON.stringify([{ name: 'Overture', type: 'Hold', duration: '01:00:00' }]));
    writeFileSync(late, JSON.stringify([{ name: 'Late' }]));
    const app = await startTavolen({ userData, args: [gala], dialogs: [late, copy] });
    t.after(app.close);
    const page = await app.page('workspace');
    await rowsAre(page, ['Overture']);

    // What works with files stands still, as if it waited for the drive.
    const worker = processesOf(userData).find(({ command }) => command.includes('file-worker'));
    assert.ok(worker);
    // SIGSTOP freezes the process without ending it, so what it is asked stays unanswered until
    // SIGCONT.
    process.kill(worker.id, 'SIGSTOP');
    await runMenu(page, 'open');
    // GO has to wait for this line, or the cue could start before the opening is under way.
    await until('the dialog', () => app.log.some((line) => line.includes('Open Tavolen Project')));
    await page.locator('#goBtn').click();
    await page.locator('#statusRunningCount').getByText('1').waitFor();
    process.kill(worker.id, 'SIGCONT');
    await logged(page, `${late} came late and was not opened`);
    await rowsAre(page, ['Overture']);
    await page.locator('#statusRunningCount').getByText('1').waitFor();

    // This time the worker is not woken again, so Save As has to succeed without it.
    process.kill(worker.id, 'SIGSTOP');
    await runMenu(page, 'save');
    await logged(page, 'Save error: The drive of this folder does not answer');
    await runMenu(page, 'saveAs');
    await logged(page, `Saved show to ${copy}`);
  },
);
