/*
 * Drives the cue table of a running application with real clicks, keys and drags, then reads the
 * rows back from the page. One application and one show serve all the tests, so selection, scroll
 * position and edits pass from each test to the next and the order counts. The first two tests
 * undo what they changed, because later ones look for the original rows by name. Rows are found by
 * their exact name, and results that arrive late are polled with until or waited for in the page.
 */
import assert from 'node:assert/strict';
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { makeMedia } from '../support/media';
import { drawn, runMenu, startWithShow } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

/**
 * Put into the page as HTML, this would become an image element. The show uses it as list name,
 * cue name and cue number, and the last test counts images to prove that it stayed text.
 */
const MARKUP = '<img src=x onerror=alert(1)>';

let app: RunningTavolen;
let page: Page;

/** Holds 1 to 38 that follow each other, two of them in a folded group, and a few special rows. */
function makeShow(): object {
  const hold = (row: number, fields = {}) => {
    const name = `Hold ${row}`;
    // The given fields are spread last, so they replace defaults: row 40 keeps its number but is
    // named Video.
    return { type: 'Hold', number: `${row}`, name, duration: '00:02', autoFollow: true, ...fields };
  };
  const cues = Array.from({ length: 38 }, (_, row) => hold(row + 1));
  // Index 10 is Hold 11. Two rows are taken out and two with a parent put in, so the numbers still
  // run from 1 to 38 without a gap.
  cues.splice(10, 2, hold(11, { parentId: 'folded' }), hold(12, { parentId: 'folded' }));
  const group = (name: string, collapsed: boolean) => ({
    id: name,
    type: 'Group',
    name,
    collapsed,
  });
  // The group is put in before index 10, directly ahead of its children Hold 11 and Hold 12. That
  // makes 43 rows, of which the folded group hides two.
  const rows = [
    ...cues.slice(0, 10),
    group('folded', true),
    ...cues.slice(10),
    group('open', false),
    hold(39, { parentId: 'open' }),
    hold(40, { name: 'Video' }),
    hold(41, { name: MARKUP, number: MARKUP }),
  ];
  const other = { id: 'cl_2', name: 'Other', cues: [] };
  return { cuelists: [{ id: 'cl_1', name: MARKUP, cues: rows }, other] };
}

before(async () => {
  [app, page] = await startWithShow(makeShow());
});
// The arrow reads app only once the tests are over. When this line runs, before has not yet
// assigned it.
after(() => app.close());

/**
 * An exact match keeps Hold 1 from also finding Hold 10 to Hold 19.
 */
const nameOf = (text: string) => page.locator('.cue-name-text').getByText(text, { exact: true });
const rowOf = (text: string) => page.locator('.cue-row').filter({ has: nameOf(text) });
/**
 * Reads what is there at this moment without waiting, so callers either poll it or wait for a
 * drawn picture first.
 */
const namesIn = (rows: string) => page.locator(`${rows} .cue-name-text`).allTextContents();

/** Waits until these rows follow each other. */
async function rowsRead(...expected: string[]): Promise<void> {
  // Both lists are joined with commas, so the expected names must stand side by side and in order,
  // but may do so anywhere in the table.
  await until(`the rows ${expected.join(', ')}`, async () =>
    (await namesIn('.cue-row')).join().includes(expected.join()),
  );
}

const makeSong = (seconds: number) => makeMedia({ type: 'wav', seconds, sound: [440] });

/** Drops files from the desktop at this height of an element, 0 at its top and 1 at its bottom. */
async function drop(files: string[], target: string, height: number): Promise<void> {
  // The box is null for an element that is not visible, and its coordinates are those of the
  // window. A target therefore has to be scrolled into view before the drop.
  const box = await page.locator(target).first().boundingBox();
  assert.ok(box);
  const place = { x: box.x + box.width / 2, y: box.y + box.height * height };
  const data = { items: [], files, dragOperationsMask: 1 };
  // Playwright's mouse cannot bring files in from outside the page, so the drag events go through
  // the browser's own protocol. They have to come in the order of a real drag: enter, over, drop.
  const browser = await page.context().newCDPSession(page);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await browser.send('Input.dispatchDragEvent', { type, ...place, data });
  }
}

test('rows are selected, named, nested and moved by mouse, and each edit is undone', async () => {
  await nameOf('Hold 2').click();
  await nameOf('video')
    .or(nameOf('Video'))
    .click({ modifiers: ['Shift'] });
  await drawn(page);
  const selected = await namesIn(':is(.selected, .cue-selected)');
  // Hold 2 to 10 are 9 rows, the folded group is 1, Hold 13 to 38 are 26, and the open group, Hold
  // 39 and Video are 3, which makes 39.
  assert.equal(selected.length, 39);
  assert.ok(!selected.includes('Hold 11'), 'What is folded away stays out.');

  // In the middle of the cell, where no letter is.
  await rowOf('Hold 3').locator('.cue-name').dblclick();
  await page.keyboard.type(' Rain  at night ');
  await page.keyboard.press('Enter');
  // The blanks around the typed name are cut off, while the two inside it stay. The text is
  // compared as it stands in the page, so a lost inner blank would show.
  await rowsRead('Hold 2', 'Rain  at night', 'Hold 4');
  // A drop on the middle of a group puts the row inside it, behind the last child.
  await rowOf('Hold 5').dragTo(rowOf('folded'));
  await rowsRead('folded', 'Hold 11', 'Hold 12', 'Hold 5', 'Hold 13');
  // Four pixels below the top of Hold 2 means in front of that row.
  await rowOf('Hold 7').dragTo(rowOf('Hold 2'), { targetPosition: { x: 300, y: 4 } });
  await rowsRead('Hold 1', 'Hold 7', 'Hold 2');

  // Undo goes backwards through the three edits: first the move of Hold 7, then that of Hold 5,
  // then the new name. Each step is awaited before the next is asked for.
  await runMenu(page, 'undo');
  await rowsRead('Hold 1', 'Hold 2');
  await runMenu(page, 'undo');
  await rowsRead('Hold 4', 'Hold 5', 'Hold 6');
  await runMenu(page, 'undo');
  await rowsRead('Hold 2', 'Hold 3', 'Hold 4', 'Hold 5');
});

test('dropped songs become cues behind an open group, and nothing elsewhere', async () => {
  const picture = path.join(temporaryFolder(), 'stage.jpg');
  writeFileSync(picture, '');
  // map also passes an index, which makeSong ignores, so the songs last 1, 2 and 3 seconds. The
  // picture is an empty file, known as a picture by its name alone.
  const files = [...(await Promise.all([1, 2, 3].map(makeSong))), picture];

  await rowOf('open').scrollIntoViewIfNeeded();
  await drop(files, '.cue-row[data-cue="open"]', 0.9);
  await page.getByText('Imported 3 files • Still pictures can’t be shown').waitFor();
  const count = await page.locator('.cue-row').count();
  const names = await namesIn('.cue-row');
  // With Hold 39 at index n, the songs take n + 1 to n + 3 and Video follows at n + 4. The row at
  // n + 3 must then show 00:03, which proves that the files kept their order.
  assert.equal(names.indexOf('Video') - names.indexOf('Hold 39'), 4);
  await page
    .locator('.cue-row')
    .nth(names.indexOf('Hold 39') + 3)
    .getByText('00:03')
    .waitFor();

  await drop(files, '#goBtn', 0.5);
  await drop(files, '#selectedCueName', 0.5);
  // That nothing is added cannot be waited for, so a late import gets some time to show up before
  // the rows are counted.
  await page.waitForTimeout(300);
  assert.equal(await page.locator('.cue-row').count(), count);
  // A single undo takes back all three songs.
  await runMenu(page, 'undo');
  await rowsRead('Hold 39', 'Video');
});

test('the edge of the list shows that a dragged row lands out of sight', async () => {
  // The click toggles, so the second call at the end folds the group again for the tests that
  // follow.
  const fold = () => rowOf('folded').locator('.cue-expander').click();
  await page.setViewportSize({ width: 1920, height: 600 });
  await fold();
  // The picture after an edit may scroll the list.
  await drawn(page);
  // Hold 12, the last one in the group, is below the edge then.
  await rowOf('Hold 11').evaluate((element) => element.scrollIntoView({ block: 'end' }));
  const { x, y, height } = (await rowOf('folded').boundingBox()) ?? assert.fail('There is no row.');
  // Half a row above the group is the middle of Hold 10, the row that gets dragged. It is then
  // held over the lower edge of the open group, so it would land behind Hold 12, and the list
  // itself has to carry the mark.
  await page.mouse.move(x + 300, y - height / 2);
  await page.mouse.down();
  await page.mouse.move(x + 300, y + height * 0.9, { steps: 3 });
  await page.locator('#cueTableScroll.drop-after').waitFor();
  // Escape comes before the button is released, so the drag is called off and no row moves.
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await fold();
  await page.setViewportSize({ width: 1920, height: 1080 });
});

test('the menu of a row that comes into view stays open', async () => {
  const row = rowOf('Hold 30');
  // The picture after the last edit brings the selected row into view, wherever this one is then.
  await drawn(page);
  await row.evaluate((element) => {
    element.scrollIntoView({ block: 'end' });
    // Scrolling back by 15 pixels pushes the lower part of the row below the edge, while its top,
    // where the click goes, stays in sight.
    element.closest('.cue-list-table-scroll')?.scrollBy(0, -15);
    // Rows that come into view can be pressed once they are drawn.
    return new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)));
  });
  const { x, y } = (await row.boundingBox()) ?? assert.fail('There is no row.');
  await page.mouse.click(x + 300, y + 5, { button: 'right' });
  await page.getByText('Move to Cuelist').waitFor();
  // Leaves time for a scroll that the click itself may cause, which must not close the menu.
  // Turning the wheel by hand must close it.
  await page.waitForTimeout(200);
  assert.ok(await page.getByText('Move to Cuelist').isVisible(), 'The menu has closed.');
  await page.mouse.wheel(0, 1);
  await page.getByText('Move to Cuelist').waitFor({ state: 'detached' });
});

test('the next cue stays in sight when the list gets lower in Edit mode', async () => {
  const row = rowOf('Hold 30');
  await page.locator('#showModeBtn').click();
  await row.evaluate((element) => element.scrollIntoView({ block: 'end' }));
  await row.click();
  await page.locator('#editModeBtn').click();
  await until('the row above the panel', async () => {
    const place = await row.boundingBox();
    const below = await page.locator('#bottomPanelGrid').boundingBox();
    // Without both boxes this is falsy, and until asks again.
    return place && below && place.y + place.height <= below.y;
  });
});

test('a name can be typed to its end while the show goes on', async () => {
  await nameOf('Hold 13').click();
  await page.keyboard.press('Space');
  const running = () => page.locator('.cue-transport-icon:not(:empty)').count();
  await until('a running cue', async () => (await running()) === 1);
  // GO came between two quick clicks, which the browser takes for a double click.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  assert.equal(await page.locator('.cue-row [contenteditable]').count(), 0);
  await nameOf('Hold 16').dblclick();
  // 23 letters at 120 ms take about 2.8 seconds, longer than the two seconds of a hold, so the
  // running cue changes while the name is being typed.
  await page.keyboard.type('The rain goes on and on', { delay: 120 });
  assert.equal(await running(), 1, 'No blank was GO.');
  // The import puts a new row into the table in the middle of typing. The exclamation mark typed
  // afterwards must still reach the name.
  await drop([await makeSong(1)], '.cue-row.selected', 0.1);
  await page.getByText('Imported 1 file', { exact: true }).waitFor();
  await page.keyboard.type('!');
  // What was typed so far is saved, and would be asked about when the window closes.
  await page.keyboard.press('Control+s');
  const saved = page.locator('#drawer').getByText('Saved show to');
  await saved.waitFor({ state: 'attached' });
  const [, file = ''] = (await saved.textContent())?.match(/Saved show to (.+)/) ?? [];
  assert.match(readFileSync(file.trim(), 'utf8'), /The rain goes on and on!/);
  await page.keyboard.press('Enter');
  await nameOf('The rain goes on and on!').waitFor();
});

test('names stay as they were written, in every language', async () => {
  await page.evaluate(() => MorvaneI18n.setLocale('ar'));
  // Opening the name and pressing Enter without typing must leave it as it was, even though Video
  // is also a cue type that the interface could translate.
  await nameOf('Video').dblclick();
  await page.keyboard.press('Enter');
  await page.waitForTimeout(100);
  assert.equal(await nameOf('Video').count(), 1);
  assert.equal(await page.locator('.cue-id-text').getByText(MARKUP, { exact: true }).count(), 1);
  assert.equal(await page.locator('img').count(), 0);
});
