/*
 * Checks that the focus outline appears after Tab but not after a mouse click, and that a held
 * Enter acts like a single press.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startTavolen } from '../support/app';
import { newProject } from '../support/steps';

test('the focus is seen while keys move it, and a held Enter presses once', async (t) => {
  const app = await startTavolen();
  t.after(app.close);
  const page = await newProject(app);
  const ring = () =>
    page.locator(':focus').evaluate((focused) => getComputedStyle(focused).outlineStyle);

  await page.getByRole('button', { name: 'Group', exact: true }).click();
  assert.equal(await ring(), 'none');
  await page.keyboard.press('Tab');
  assert.equal(await ring(), 'solid');

  // Further down events without an up between them arrive as key repeats. The mouse click added
  // one row and the held key may add just one more.
  for (let press = 0; press < 4; press += 1) await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  const rows = page.locator('.cue-row');
  await rows.nth(1).waitFor();
  assert.equal(await rows.count(), 2);
});
