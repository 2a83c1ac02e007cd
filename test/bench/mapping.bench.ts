import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { findBrowsers } from '../../app/platform/chromium';
import { startTavolen } from '../support/app';
import { temporaryFolder } from '../support/temporary-folder';
import { showFigure } from './figures';
import { measureIn } from './page-time';

const SIZE = { width: 1920, height: 1080 };
const MOVES_A_SECOND = 60;
const DRAG_SECONDS = 5;

/** Eight bent zones side by side, and four masks that cut into all of them. */
function settingsOf(): object {
  const zones = Array.from({ length: 8 }, (_, at) => {
    const [left, top] = [(at % 4) / 4, Math.floor(at / 4) / 2];
    const meshPoints = Array.from({ length: 16 }, (_, point) => ({
      x: left + (point % 4) / 12,
      y: top + Math.floor(point / 4) / 6,
    }));
    const box = { x: left * SIZE.width, y: top * SIZE.height, width: 480, height: 540 };
    return { id: `zone-${at}`, name: `Zone ${at}`, geometryMode: 'mesh4', meshPoints, ...box };
  });
  const masks = Array.from({ length: 4 }, (_, at) => ({
    id: `mask-${at}`,
    name: `Mask ${at}`,
    x: 300 * at,
    y: 100,
    width: 700,
    height: 800,
    shape: 'ellipse',
  }));
  return { video: { outputProfiles: [{ resolution: '1920x1080', zones, masks }] } };
}

const userData = temporaryFolder();
writeFileSync(path.join(userData, 'settings.json'), JSON.stringify(settingsOf()));
const app = await startTavolen({ userData, displays: [{ x: 0, y: 0, ...SIZE }] });
await (await app.page('start')).getByRole('button', { name: 'Settings' }).click();
const page = await app.page('settings');
await page.setViewportSize(SIZE);
await page.locator('[data-page="video"]').click();
await page.getByText('Enable', { exact: true }).click();
const output = await app.page('output');

/** Moves the pressed pointer in a circle. */
async function moveAround(on: Page, seconds: number, x: number, y: number): Promise<void> {
  const begin = performance.now();
  for (let move = 0; move < seconds * MOVES_A_SECOND; move += 1) {
    const angle = move / 10;
    await on.mouse.move(x + 40 * Math.sin(angle), y + 40 * Math.cos(angle));
    await wait(begin + (1000 * move) / MOVES_A_SECOND - performance.now());
  }
}

/** The 95th percentile of the time between two frames while something is dragged. */
async function frameTime(on: Page, drag: () => Promise<void>): Promise<number> {
  await on.evaluate(() => {
    const times: number[] = [];
    const follow = (now: number) => {
      times.push(now);
      requestAnimationFrame(follow);
    };
    requestAnimationFrame(follow);
    Object.assign(window, { frameTimes: times });
  });
  await drag();
  const times: number[] = await on.evaluate('frameTimes.splice(0)');
  const between = times.slice(1).map((time, at) => time - (times[at] ?? 0));
  return between.sort((a, b) => a - b)[Math.floor(between.length * 0.95)] ?? Number.NaN;
}

async function drag(what: string, seconds = DRAG_SECONDS): Promise<void> {
  const box = await page.locator(what).first().boundingBox();
  if (!box) throw new Error(`There is no ${what}.`);
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await moveAround(page, seconds, x, y);
  await page.mouse.up();
  await page.keyboard.press('Control+z');
}

const browser = await chromium.launch({ executablePath: findBrowsers()[0] });
const emptyPage = await browser.newPage();
await emptyPage.setViewportSize(SIZE);
await emptyPage.setContent('<div style="position: fixed; width: 20px; height: 20px">·</div>');
await emptyPage.evaluate(() => {
  const [element] = document.querySelectorAll('div');
  addEventListener('pointermove', ({ clientX, clientY }) => {
    if (element) element.style.translate = `${clientX}px ${clientY}px`;
  });
});

for (const measured of [page, output, emptyPage]) await measureIn(measured);

const select = (name: string) => page.locator('.output-tree').getByRole('button', { name }).click();
for (const [name, item, grip] of [
  ['A mesh point', 'Zone 0', '[data-point="5"]'],
  ['A mask over all zones', 'Mask 1', '[data-mask="mask-1"] .hit'],
] as const) {
  await select(item);
  await showFigure({
    name: `${name} is dragged: time between frames, beside an empty page`,
    atMost: 2.5,
    runs: 3,
    measure: async () =>
      (await frameTime(page, () => drag(grip))) /
      (await frameTime(emptyPage, () => moveAround(emptyPage, DRAG_SECONDS, 500, 500))),
  });
}

/** From the end of a drag to the last change of what the audience sees. */
async function settlingTime(seconds: number): Promise<number> {
  await output.evaluate(() => {
    const note = () => Object.assign(window, { drawnAt: Date.now() });
    const root = document.getElementById('testPattern');
    if (root) new MutationObserver(note).observe(root, { subtree: true, attributes: true });
  });
  await drag('[data-point="5"]', seconds);
  const end = Date.now();
  await wait(3000);
  return Math.max(1, Number(await output.evaluate('drawnAt')) - end);
}

await select('Zone 0');
await showFigure({
  name: 'The output stands still after 10 s of dragging, beside 1 s',
  atMost: 2,
  runs: 3,
  measure: async () => (await settlingTime(10)) / (await settlingTime(1)),
});
await browser.close();
await app.close();
