/*
 * Drags splitters, zooms, mirrors and scrolls a project window, and compares the measured pixels
 * with what the operator chose. Panel sizes must outlast show mode, zooming and a restart with the
 * same user data. The log must follow new lines only while it stands at its end. Sizes are polled,
 * because the layout may settle after the action that changes it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { startTavolen } from '../support/app';
import { drawn, newProject, runMenu } from '../support/steps';
import { temporaryFolder } from '../support/temporary-folder';
import { until, untilEqual } from '../support/until';

test('panels keep the sizes that the operator gave them', async (t) => {
  const userData = temporaryFolder();
  let app = await startTavolen({ userData });
  t.after(() => app.close());
  let page = await newProject(app);
  await untilEqual(() => sizes(page), { bottom: 170, running: 220 });

  await drag(page, '#horizontalSplitter', 0, -80);
  await drag(page, '#verticalSplitter', -60, 0);
  // Dragging up by 80 makes 250 of 170, and dragging left by 60 makes 280 of 220. The later steps
  // return to these sizes.
  const chosen = { bottom: 250, running: 280 };
  await untilEqual(() => sizes(page), chosen);
  const title = () => page.locator('#projectTitle').textContent();
  await page.locator('#showModeBtn').click();
  // Show mode has sizes of its own, which must not overwrite the chosen ones.
  await untilEqual(() => sizes(page), { bottom: 0, running: 310 });
  await untilEqual(title, 'Tavolen - Untitled - Main Cue List [SHOW]');
  await page.locator('#editModeBtn').click();
  await untilEqual(() => sizes(page), chosen);
  await untilEqual(title, 'Tavolen - Untitled - Main Cue List');

  // In a page that is so large, the cue list needs their room. Later they have it again.
  const tall = await drag(page, '#horizontalSplitter', 0, -200).then(() => sizes(page));
  // Zooming in leaves fewer CSS pixels for the same window, so the lower panel has to shrink. That
  // is temporary: at actual size the height measured before must come back.
  for (let step = 0; step < 6; step += 1) await runMenu(page, 'viewZoomIn');
  await until('a lower panel', async () => ((await sizes(page)).bottom ?? 0) < 400);
  await runMenu(page, 'viewActualSize');
  await untilEqual(() => sizes(page), tall);
  await drag(page, '#horizontalSplitter', 0, 200);
  await untilEqual(() => sizes(page), chosen);
  await app.close();

  app = await startTavolen({ userData });
  page = await newProject(app);
  await untilEqual(() => sizes(page), chosen);
  // Mirrored, the panel stands on the left of its edge.
  await page.evaluate(() => MorvaneI18n.setLocale('ar'));
  // Moving right by 40 widens the panel from 280 to 320 here. Unmirrored, the same movement would
  // narrow it to 240.
  await drag(page, '#verticalSplitter', 40, 0);
  await untilEqual(() => sizes(page), { ...chosen, running: 320 });
  // A double click brings back the 220 of the beginning and leaves the other panel alone.
  await page.locator('#verticalSplitter').dblclick();
  await untilEqual(() => sizes(page), { ...chosen, running: 220 });
});

test('the log shows its newest line, unless somebody has scrolled up to read', async (t) => {
  const app = await startTavolen();
  t.after(app.close);
  const page = await newProject(app);
  const log = page.locator('#drawer');
  const addLines = async () => {
    for (let line = 0; line < 20; line += 1) await page.locator('#previewPauseBtn').click();
    await drawn(page);
  };
  // Pixels between the visible part and the end. With 600 of content, 200 visible and 400
  // scrolled, nothing is left. The checks allow almost 2, as scroll positions can be fractions.
  const toEnd = () => log.evaluate((el) => el.scrollHeight - el.clientHeight - el.scrollTop);
  await addLines();
  await until('the newest line', async () => (await toEnd()) < 2);
  // The wheel acts on whatever lies under the mouse, so the pointer has to be over the log first.
  await log.hover();
  await page.mouse.wheel(0, -100);
  await until('an older line', async () => (await toEnd()) > 50);
  const top = await log.evaluate((el) => el.scrollTop);
  await addLines();
  // Exact equality is wanted: new lines must not move the text that somebody is reading.
  assert.equal(await log.evaluate((el) => el.scrollTop), top);
  await log.hover();
  await page.mouse.wheel(0, 10_000);
  await until('the end again', async () => (await toEnd()) < 2);
  await addLines();
  await until('the newest line again', async () => (await toEnd()) < 2);
});

/**
 * A hidden panel measures 0, while a missing one gives undefined and so fails the comparison.
 */
function sizes(page: Page) {
  return page.evaluate(() => ({
    bottom: document.getElementById('bottomPanelGrid')?.offsetHeight,
    running: document.querySelector<HTMLElement>('.active-panel')?.offsetWidth,
  }));
}

async function drag(page: Page, splitter: string, right: number, down: number): Promise<void> {
  const { x, y, width, height } =
    (await page.locator(splitter).boundingBox()) ?? assert.fail('There is no splitter.');
  const [left, top] = [x + width / 2, y + height / 2];
  await page.mouse.move(left, top);
  await page.mouse.down();
  // Intermediate moves let the page see a drag and not a single leap.
  await page.mouse.move(left + right, top + down, { steps: 3 });
  await page.mouse.up();
}
