import assert from 'node:assert/strict';
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { startTavolen } from '../support/app';
import { captureSound } from '../support/capture';
import { makeMedia } from '../support/media';
import { processesOf } from '../support/processes';
import { newProject, runMenu } from '../support/steps';
import { processFolder } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

test('a show that was packed plays from its new place on another computer', async (t) => {
  const folder = temporaryFolder();
  const show = path.join(folder, 'Gala.tavl');
  const packed = path.join(folder, 'Gala.tavlp');
  const file = await makeMedia({ type: 'mp3', seconds: 30, sound: [440, 440] });
  writeFileSync(show, JSON.stringify([{ type: 'Audio', name: 'Overture', file }]));
  const here = await startTavolen({ args: [show], dialogs: [packed] });
  t.after(here.close);
  const before = await here.page('workspace');
  await before.getByText('Overture').first().waitFor();
  await runMenu(before, 'export');
  await before.getByText('Package exported • 1 media').waitFor();

  const userData = temporaryFolder();
  const projects = path.join(userData, 'Projects');
  mkdirSync(projects);
  const capture = captureSound(2);
  const there = await startTavolen({ userData, args: capture.args, dialogs: [packed] });
  t.after(there.close);
  const page = await newProject(there);
  await runMenu(page, 'import');
  await page.getByText('Package imported • 1 media').waitFor();
  await page.getByRole('button', { name: 'GO', exact: true }).click();
  await until('its sound', () => capture.heardOn(1).some(Boolean));
});

test('Exit waits for a package, and is given up when that fails', processFolder, async (t) => {
  const [userData, folder] = [temporaryFolder(), temporaryFolder()];
  const show = path.join(folder, 'Gala.tavl');
  const file = await makeMedia({ type: 'wav', seconds: 600, sound: [440, 440] });
  writeFileSync(show, JSON.stringify([{ type: 'Audio', name: 'Overture', file }]));
  const packed = path.join(folder, 'Gala.tavlp');
  const app = await startTavolen({ userData, args: [show], dialogs: [packed, packed] });
  t.after(app.close);
  const page = await app.page('workspace');
  await page.getByText('Overture').first().waitFor();

  const findPacker = () =>
    processesOf(userData).find(({ command }) => command.includes('package-worker'));
  /** Starts an export, whose process stands still. */
  const startPacking = async () => {
    await runMenu(page, 'export');
    await until('the process that packs', () => findPacker() !== undefined);
    const packer = findPacker();
    assert.ok(packer);
    process.kill(packer.id, 'SIGSTOP');
    return packer;
  };
  const broken = await startPacking();
  await runMenu(page, 'exit');
  process.kill(broken.id, 'SIGKILL');
  await page.getByText('Exit: given up, since the package has failed').waitFor();

  const packer = await startPacking();
  await runMenu(page, 'save');
  await page.getByText(`Saved show to ${show}`).waitFor({ state: 'attached' });
  await page.locator('#statusSaveState').getByText('Preparing Tavolen package…').waitFor();
  await runMenu(page, 'exit');
  process.kill(packer.id, 'SIGCONT');
  assert.equal(await app.exited, 0);
  assert.deepEqual(readdirSync(folder).sort(), ['Gala.tavl', 'Gala.tavlp']);
});
