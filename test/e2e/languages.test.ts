import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { startTavolen } from '../support/app';
import { leaveBy } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';

const setLocale = (page: Page, code: string) =>
  page.evaluate((code) => MorvaneI18n.setLocale(code), code);
const directionOf = (page: Page) => page.evaluate(() => document.documentElement.dir);

test('a language reaches every window, lasts, and leaves names alone', async (t) => {
  const userData = temporaryFolder();
  let app = await startTavolen({ userData });
  t.after(() => app.close());
  let start = await app.page('start');
  const english = await start.innerText('body');
  await start.getByRole('button', { name: 'Settings' }).click();
  const settings = await app.page('settings');
  const heading = settings.locator('h1');

  await setLocale(start, 'ar');
  await heading.getByText('عام').waitFor();
  assert.equal(await directionOf(settings), 'rtl');
  await leaveBy(start, 'مشروع جديد');
  const workspace = await app.page('workspace');
  assert.equal(await directionOf(workspace), 'rtl');

  const tab = workspace.locator('[data-cue-list]');
  await tab.dblclick();
  await workspace.keyboard.type('Audio');
  await workspace.keyboard.press('Enter');
  for (const locale of ['ar', 'fil', 'en', 'ar']) {
    await setLocale(settings, locale);
    await workspace.waitForFunction((code) => document.documentElement.lang === code, locale);
    assert.equal(await tab.innerText(), 'Audio (0)');
    assert.equal(await tab.getAttribute('title'), 'Audio — 0 cues');
  }
  await app.close();

  app = await startTavolen({ userData });
  start = await app.page('start');
  assert.equal(await directionOf(start), 'rtl');
  await setLocale(start, 'en');
  assert.equal(await start.innerText('body'), english);
});

test('what a page adds or changes is translated, unless somebody named it', async (t) => {
  const app = await startTavolen();
  t.after(app.close);
  const page = await app.page('start');
  await setLocale(page, 'fil');
  await page.evaluate(() => {
    document.body.innerHTML =
      '<p title="Save">Ready</p><input placeholder="Save" value="Save">' +
      '<code>Save</code><b data-i18n-ignore="" title="Save">Save</b>';
  });
  const content = () => page.evaluate(() => document.body.innerHTML);
  const rest = '<code>Save</code><b data-i18n-ignore="" title="Save">Save</b>';
  assert.equal(
    await content(),
    `<p title="I-save">Handa</p><input placeholder="I-save" value="Save">${rest}`,
  );

  /** In place, as the pages do it. */
  const change = (text: string, title: string) =>
    page.evaluate(
      ([text, title]) => {
        const status = document.querySelector('p');
        if (status?.firstChild) status.firstChild.nodeValue = text ?? '';
        status?.setAttribute('title', title ?? '');
      },
      [text, title],
    );
  await change('Rain at 20:00', 'Cancel');
  await setLocale(page, 'ar');
  assert.equal(
    await content(),
    `<p title="إلغاء">Rain at 20:00</p><input placeholder="حفظ" value="Save">${rest}`,
  );
  await change('Ready', 'Thunder');
  assert.match(await content(), /<p title="Thunder">جاهز</);
  await setLocale(page, 'en');
  assert.equal(
    await content(),
    `<p title="Thunder">Ready</p><input placeholder="Save" value="Save">${rest}`,
  );
});
