import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Locator, Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { captureSound } from '../support/capture';
import { makeNoise } from '../support/media';
import { drawn, selectCue, startWithShow } from '../support/steps';
import { until, untilEqual } from '../support/until';

const capture = captureSound(2);
let app: RunningTavolen;
let page: Page;

before(async () => {
  const file = await makeNoise('wav', 20, ['-c:a', 'pcm_f32le']);
  const child = (name: string, from: number) => ({
    id: name,
    number: name,
    name,
    type: 'Audio',
    file,
    durationSeconds: 20,
    parentId: 'Group',
    level: 1,
    cueEditorMarkers: { in: from, out: from + 15, markers: [] },
  });
  const group = { id: 'Group', number: 'G', name: 'Group', type: 'Group' };
  const playlist = { ...group, groupPlaybackMode: 'Playlist' };
  const cues = [
    playlist,
    child('One', 50),
    child('Two', 10),
    // Switched off, so that the first group stays selected behind its GO.
    { ...playlist, id: 'Outer', name: 'Outer', armed: false },
    { ...group, id: 'Inner', name: 'Inner', parentId: 'Outer' },
    { type: 'Hold', number: 'H', name: 'Hold', parentId: 'Inner' },
  ];
  [app, page] = await startWithShow({ cues }, { args: capture.args });
  await selectCue(page, 'Group');
  await page.getByRole('tab', { name: 'Sequence' }).click();
});
after(() => app.close());

const block = (row: number) => page.locator('.sequence-block').nth(row);
const delayIn = (row: number) => page.locator('.cue-row .cue-delay-in').nth(row).innerText();

test('a block is dragged to its Delay In, and the others follow', async () => {
  const [first, second] = [await block(0).boundingBox(), await block(1).boundingBox()];
  const ruler = await page.locator('#sequenceRuler').boundingBox();
  const timeline = await page.locator('#sequenceTimeline').boundingBox();
  assert.ok(first && second && ruler && timeline);
  const second30 = (timeline.x + timeline.width - ruler.x) / 30;
  const [x, y] = [first.x + first.width / 2, first.y + first.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 2.1 * second30, y, { steps: 5 });
  // A release outside of the timeline ends the drag as well.
  await page.mouse.move(x + 2.1 * second30, 20);
  await page.mouse.up();
  await untilEqual(() => delayIn(1), '00:02');
  await drawn(page);
  const moved = await block(1).boundingBox();
  assert.ok(Math.abs((moved?.x ?? 0) - second.x - 2 * second30) < 3, 'The next one moves along.');
  assert.ok((await page.locator('.cue-row.selected').innerText()).includes('Group'));
  await page.keyboard.press('Control+z');
  await untilEqual(() => delayIn(1), '00:00');

  // A hasty click, which chooses what GO plays.
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 8, y);
  await page.mouse.up();
  await page.locator('.cue-row.selected', { hasText: 'One' }).waitFor();
  await selectCue(page, 'Group');
});

test('the ruler tells the time of what is in view, and takes the playhead there', async () => {
  const zoom = (way: 'In' | 'Reset') => page.locator(`#sequenceZoom${way}`).click();
  await zoom('In');
  await zoom('In');
  await block(1).hover();
  await page.keyboard.down('Shift');
  await page.mouse.wheel(0, 200);
  await page.keyboard.up('Shift');
  const leftOf = async (part: Locator) => (await part.boundingBox())?.x ?? 0;
  const time = page.locator('#sequenceRuler').getByText('00:03.000');
  const isNear = async (part: Locator) => Math.abs((await leftOf(part)) - (await leftOf(time))) < 3;
  await until('a ruler that has scrolled along', () => isNear(block(1)));
  await time.click({ position: { x: 1, y: 5 } });
  assert.ok(await isNear(page.locator('#sequencePlayhead')));
  await zoom('Reset');
});

test('a group shows its own sequence, unless it was chosen in that of another', async () => {
  const mode = page.locator('#sequenceMode');
  await selectCue(page, 'Outer');
  await page.locator('.sequence-name', { hasText: 'Inner' }).click();
  await page.locator('.cue-row.selected', { hasText: 'Inner' }).waitFor();
  assert.equal(await mode.textContent(), 'Mode: Playlist');
  await selectCue(page, 'Inner');
  await untilEqual(() => mode.textContent(), 'Mode: All');
  await selectCue(page, 'Group');
});

test('the playhead enters each block as its cue is heard', async () => {
  await page.locator('#goBtn').click();
  const pictures: string[] = [];
  await until('the end of the group', async () => {
    const found = await page.evaluate(() => {
      const line = document.getElementById('sequencePlayhead')?.getBoundingClientRect().left ?? 0;
      const blocks = [...document.querySelectorAll('.sequence-block')];
      const at = blocks.findIndex((one) => {
        const { left, right } = one.getBoundingClientRect();
        return line >= left - 1 && line < right - 1;
      });
      const runs = [...document.querySelectorAll('.cue-transport-icon')].findLastIndex(
        (icon) => icon.textContent === '▶',
      );
      return { at, runs };
    });
    if (found.runs > 0 && found.at >= 0) pictures.push(`${found.runs - 1} ${found.at}`);
    return page.locator('#drawer').getByText('Group G finished').isVisible();
  });
  assert.ok(pictures.includes('0 0') && pictures.includes('1 1'), pictures.join());
  // Row and playhead aren't drawn in the same moment.
  const wrong = pictures.filter((picture) => picture === '0 1' || picture === '1 0');
  assert.ok(wrong.length < pictures.length / 10, pictures.join());
});
