/*
 * Switches the interface between English, Arabic and Filipino and checks what the pages then show,
 * in text, layout direction and geometry. A locale is set from inside one page, and the other
 * windows and a later start with the same user data have to take it over. Names typed by a user
 * must come through each switch unchanged. Most steps depend on the locale that the step before
 * has left behind, so their order matters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { startTavolen } from '../support/app';
import { clickAndSee, leaveBy, selectCue, startWithShow } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';

/**
 * The function given to evaluate runs inside the page and cannot see variables of the test, so the
 * code travels as an argument.
 */
const setLocale = (page: Page, code: string) =>
  page.evaluate((code) => MorvaneI18n.setLocale(code), code);
const directionOf = (page: Page) => page.evaluate(() => document.documentElement.dir);

test('a language reaches every window, lasts, and leaves names alone', async (t) => {
  const userData = temporaryFolder();
  // The variable is assigned anew after the restart. The cleanup reads it through a closure, so it
  // closes whichever application is the current one.
  let app = await startTavolen({ userData });
  t.after(() => app.close());
  let start = await app.page('start');
  // Taken before any switch, this text is what the page must return to at the very end, after
  // Arabic and a restart.
  const english = await start.innerText('body');
  await start.getByRole('button', { name: 'Settings' }).click();
  const settings = await app.page('settings');
  const heading = settings.locator('h1');

  await setLocale(start, 'ar');
  // The locale was set in the start window, so Arabic text in the heading here proves that the
  // change has travelled to another window.
  await heading.getByText('عام').waitFor();
  assert.equal(await directionOf(settings), 'rtl');
  await leaveBy(start, 'مشروع جديد');
  const workspace = await app.page('workspace');
  assert.equal(await directionOf(workspace), 'rtl');

  const tab = workspace.locator('[data-cue-list]');
  await tab.dblclick();
  await workspace.keyboard.type('Audio');
  await workspace.keyboard.press('Enter');
  // Arabic comes first although it is set already, and last because the restart below expects to
  // find it. The wait for the lang attribute comes before the checks, as the workspace learns of
  // the change from the settings window.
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

test('Arabic names run from the right and begin in sight, and faders stay upright beside them', async (t) => {
  const name = 'المشهد الثالث من الفصل الثاني: GO بعد العاصفة الطويلة';
  const song = `${name} (2)`;
  const [app, page] = await startWithShow({
    cues: [
      { number: '3', name, type: 'Hold', duration: '10:00' },
      { id: 'G', number: 'G', name: 'Group', type: 'Group' },
      { number: 'A4', name: song, type: 'Audio', parentId: 'G', level: 1 },
    ],
  });
  t.after(app.close);
  await selectCue(page, name);
  // Starts the selected cue. With ten minutes to run, it keeps its card in the running panel
  // through both languages, and the first title below is measured there.
  await page.keyboard.press('Space');
  await page.locator('.running-cue-name').waitFor();
  const titles: [title: string, cue: string, tab: string][] = [
    ['.running-cue-title', name, 'basics'],
    ['#selectedCueName', name, 'basics'],
    ['#mixerCueTitle', song, 'levels'],
    ['.sequence-name .cue-title', 'Group', 'timeline'],
  ];
  const fields = ['propName', 'propNotes', 'selectedCueNotes', 'propFile'];
  for (const locale of ['en', 'ar']) {
    await setLocale(page, locale);
    const ways = await page.evaluate(
      (ids) =>
        ids.map((id) => getComputedStyle(document.getElementById(id) as Element).unicodeBidi),
      fields,
    );
    // With plaintext the browser takes the direction from the content, so an Arabic name runs from
    // the right in an English page too. The fourth field, propFile, must not behave like this.
    assert.deepEqual(ways.slice(0, 3), ['plaintext', 'plaintext', 'plaintext'], locale);
    assert.notEqual(ways[3], 'plaintext', locale);

    for (const [title, cue, tab] of titles) {
      await selectCue(page, cue);
      await clickAndSee(page.locator(`[aria-controls="tab-${tab}"]`));
      const hidden = await page.evaluate((title) => {
        // Glyphs are left out, so the first remaining child is taken as the number and the second
        // as the name.
        const [number, name] = document.querySelectorAll(`${title} > :not(.glyph)`);
        const text = [...(name?.childNodes ?? [])].find((node) => node instanceof Text);
        if (!text) return null;
        // A range around one character gives the rectangle of the letter that is read first,
        // wherever the direction puts it. The box of the whole element could not tell whether that
        // letter is cut off.
        const letter = document.createRange();
        letter.setStart(text, 0);
        letter.setEnd(text, 1);
        const parts = [letter, number, name, document.querySelector(title)];
        const [first, digits, box, whole] = parts.map((part) => part?.getBoundingClientRect());
        if (!first || !digits || !box || !whole) return null;
        // Each entry is how far something sticks out on its worse side, or 0. With a box from 100
        // to 300 and a letter from 290 to 305, the largest of 0, -190 and 5 is 5. A missing part
        // gives null instead, which fails the comparison with [0, 0].
        return [
          Math.max(0, box.left - first.left, first.right - box.right),
          Math.max(0, whole.left - digits.left, digits.right - whole.right),
        ].map(Math.round);
      }, title);
      const what = `Pixels of the first letter and the number (${title}, ${locale})`;
      assert.deepEqual(hidden, [0, 0], what);
    }
  }

  // Louder is up in every language.
  await selectCue(page, song);
  await page.getByRole('tab', { name: 'Mixer' }).click();
  const fader = page.locator('#mixerSourceDb');
  // The loop has left the page in Arabic. A click 20 pixels below the top edge must give a high
  // value there, too.
  await fader.click({ position: { x: 8, y: 20 } });
  assert.ok(Number(await fader.inputValue()) > -50);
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
        // The existing text node gets a new value and is not replaced, so a translator that looked
        // just for added elements would miss this change.
        const status = document.querySelector('p');
        if (status?.firstChild) status.firstChild.nodeValue = text ?? '';
        status?.setAttribute('title', title ?? '');
      },
      [text, title],
    );
  // The text has no translation and must stay, while the title has one. Both are set in Filipino
  // and checked after the switch to Arabic.
  await change('Rain at 20:00', 'Cancel');
  await setLocale(page, 'ar');
  assert.equal(
    await content(),
    `<p title="إلغاء">Rain at 20:00</p><input placeholder="حفظ" value="Save">${rest}`,
  );
  // Now the other way round: the text can be translated and the title cannot. No locale is set in
  // between, so the change alone has to bring the Arabic word.
  await change('Ready', 'Thunder');
  assert.match(await content(), /<p title="Thunder">جاهز</);
  await setLocale(page, 'en');
  assert.equal(
    await content(),
    `<p title="Thunder">Ready</p><input placeholder="Save" value="Save">${rest}`,
  );
});
