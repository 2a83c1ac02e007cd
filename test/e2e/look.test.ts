import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startTavolen } from '../support/app';
import { newProject } from '../support/steps';

/** How much larger than its CSS pixels the page opens. */
const ZOOM = 0.9;

test('the workspace can be read in the dark, and run in the smallest window', async (t) => {
  const app = await startTavolen();
  t.after(app.close);
  const page = await newProject(app);
  const resize = (width: number, height: number) =>
    page.setViewportSize({ width: Math.round(width / ZOOM), height: Math.round(height / ZOOM) });
  const heightOf = (selector: string) =>
    page.locator(selector).evaluate((element) => element.clientHeight);

  await resize(1280, 720);
  for (const tool of ['Group', 'Audio', 'Section', 'Hold', 'OSC']) {
    await page.getByRole('button', { name: tool, exact: true }).click();
  }
  const rows = (await heightOf('.cue-list-table-scroll')) - (await heightOf('.cue-table-head'));
  assert.ok(rows >= 14 * 30, `There is room for rows of ${rows} pixels.`);

  for (const colour of ['#ffffff', '#ffff00', '#000000']) {
    assert.deepEqual(await page.evaluate(hardToRead, colour), [], `cues of ${colour}`);
  }

  // 900×640 is the least that the window allows. The lower panel takes as much of it as it can.
  await resize(900, 640);
  await page.locator('#horizontalSplitter').hover();
  await page.mouse.down();
  await page.mouse.move(300, 0, { steps: 3 });
  await page.mouse.up();
  const panel = await page.locator('.left-panel').boundingBox();
  const log = await page.locator('#drawer').boundingBox();
  assert.ok(log && panel && log.y + log.height <= panel.y + panel.height, 'The log is whole.');
  assert.ok(log.height >= 2 * 17.5, `There is room for a log of ${log.height} pixels.`);
});

/** Runs in the page: the texts that are too small or too faint while all cues have this colour. */
function hardToRead(cueColour: string): string[] {
  const strong = '#goBtn, #previewStopBtn, #v2NextCueLabel, .cue-row > :not(.cue-status)';
  const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true });
  if (!context) return ['There is no canvas.'];
  for (const row of document.querySelectorAll<HTMLElement>('.cue-row')) {
    row.style.setProperty('--cue-row-color', cueColour);
  }

  const found: string[] = [];
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    const element = text.parentElement;
    if (!text.nodeValue?.trim() || !element?.checkVisibility()) continue;
    const { color, fontSize } = getComputedStyle(element);
    const layers = [color];
    for (let at: Element | null = element; at; at = at.parentElement) {
      layers.unshift(getComputedStyle(at).backgroundColor);
    }
    const luminances = layers.map((layer) => {
      context.fillStyle = layer;
      context.fillRect(0, 0, 1, 1);
      const [red = 0, green = 0, blue = 0] = [...context.getImageData(0, 0, 1, 1).data].map(
        (byte) => (byte <= 10 ? byte / 3295 : ((byte / 255 + 0.055) / 1.055) ** 2.4),
      );
      return 0.2126 * red + 0.7152 * green + 0.0722 * blue + 0.05;
    });
    const [surface = 1, ink = 1] = luminances.slice(-2);
    const contrast = Math.max(ink / surface, surface / ink);
    if (contrast < (element.closest(strong) ? 7 : 4.5) || Number.parseFloat(fontSize) < 13) {
      found.push(`${text.nodeValue.trim()}: ${contrast.toFixed(1)}, ${fontSize}`);
    }
  }
  return found;
}
