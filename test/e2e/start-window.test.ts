import path from 'node:path';
import { test } from 'node:test';
import { type RunningTavolen, startTavolen } from '../support/app';
import { leaveUnsavedShow, runMenu } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until, untilEqual } from '../support/until';

test('a show that was made by keyboard is found again as it was', async (t) => {
  const folder = temporaryFolder();
  const args = [path.join(folder, 'Typing eror.tavl')];
  const app = await startTavolen({ args, dialogs: [null, path.join(folder, 'Gala')] });
  t.after(app.close);
  await app.page('start');
  const isTold = () => app.log.some((line) => /\[dialog\].*no such file.*eror/.test(line));
  await until('word of the slip', isTold);

  let page = await enter(app, 'New Project');
  // A button that wasn't reached by Tab leaves Enter to the show.
  await page.keyboard.press('Tab');
  const press = (name: string) => page.getByRole('button', { name, exact: true }).press('Enter');
  await press('Hold');
  await press('+');
  await press('Hold');
  await press('Hold');
  // At 0 dB the fader is there in Show mode alone.
  await press('Show');
  await page.getByLabel('Master volume').press('Home');
  const saved = page
    .locator('#drawer', { hasText: 'Saved show to' })
    .waitFor({ state: 'attached' });
  await runMenu(page, 'saveAs');
  await saved;
  await runMenu(page, 'closeProject');

  page = await enter(app, 'Gala.tavl Most recent');
  await page.getByRole('tab', { name: 'Main Cue List (1)' }).waitFor();
  await page.getByRole('tab', { name: 'Cue List 2 (2)', selected: true }).waitFor();
  // In Edit mode it is there as well, unless it stands at 0 dB.
  await page.getByLabel('Master volume').waitFor();
  await untilEqual(() => page.getByLabel('Master volume').inputValue(), '-60');
});

test('New Project offers what a crash has left of an untitled show', async (t) => {
  const userData = temporaryFolder();
  leaveUnsavedShow(userData, [{ name: 'Unsaved', type: 'Hold' }]);
  const app = await startTavolen({ userData });
  t.after(app.close);

  const page = await enter(app, 'New Project');
  await page.getByRole('button', { name: 'Open Recovery' }).click();
  await page.getByText('Unsaved', { exact: true }).first().waitFor();
  await page.getByText('● Unsaved').waitFor();
});

/** From the start window into the workspace, by keyboard. */
async function enter(app: RunningTavolen, name: string) {
  const start = await app.page('start');
  const gone = start.waitForEvent('close');
  const way = start.getByRole('button', { name }).or(start.getByRole('option', { name }));
  // The window may go while Playwright still waits for the key to end.
  way.press('Enter').catch(() => {});
  await gone;
  return app.page('workspace');
}
