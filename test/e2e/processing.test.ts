import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { captureSound, SAMPLE_RATE } from '../support/capture';
import { makeMedia } from '../support/media';
import { selectCue, startWithShow } from '../support/steps';
import { until } from '../support/until';

const TONE = 1600;
const sound = captureSound(2);

/** In dB, over the last tenth of a second. */
function level(): number {
  const last = sound.heardOn(1).subarray(-SAMPLE_RATE / 10);
  const power = last.reduce((sum, sample) => sum + sample ** 2, 0) / last.length;
  return 10 * Math.log10((2 * power) / 0.25);
}

const isAt = (db: number) => until(`${db} dB`, () => Math.abs(level() - db) < 0.1);

async function showWith(effects: object | undefined, preRelease: boolean) {
  const file = await makeMedia({ type: 'wav', seconds: 60, sound: [TONE, TONE] });
  const cue = {
    id: 'a',
    number: '1',
    name: 'Song',
    type: 'Audio',
    file,
    processorEffects: effects,
  };
  const [app, page] = await startWithShow({ cues: [cue] }, { args: sound.args, preRelease });
  await selectCue(page, 'Song');
  await page.locator('#goBtn').click();
  return { app, page };
}

async function drag(page: Page, band: { x: number; y: number }, by: number): Promise<void> {
  await page.mouse.move(band.x, band.y);
  await page.mouse.down();
  await page.mouse.move(band.x, band.y + by, { steps: 10 });
  await page.mouse.up();
}

test('an EQ is added, dragged and typed while the cue plays, and each step is taken back', async (t) => {
  const { app, page } = await showWith(undefined, true);
  t.after(app.close);
  await isAt(0);
  await page.getByRole('tab', { name: 'Processing' }).click();
  await page.getByRole('button', { name: '+ Add Effect' }).click();
  await page.getByPlaceholder('Search effects...').fill('eq');
  await page.keyboard.press('Enter');

  const graph = await page.locator('.eq-graph canvas').boundingBox();
  assert.ok(graph);
  const x = graph.x + (graph.width * Math.log10(TONE / 20)) / 3;
  const heardBefore = sound.heardOn(1).length;
  await drag(page, { x, y: graph.y + graph.height / 2 }, -graph.height * 0.42 * (12 / 18));
  await until('a louder tone', () => level() > 11);
  const samples = sound.heardOn(1).subarray(heardBefore);
  // The steepest step of the tone itself at its new level, and a little more.
  const steepest = 0.5 * 10 ** (12.5 / 20) * 2 * Math.PI * (TONE / SAMPLE_RATE);
  const steps = samples.map((sample, at) => Math.abs(sample - (samples[at - 1] ?? sample)));
  assert.ok(Math.max(...steps.slice(-SAMPLE_RATE)) < 1.2 * steepest, 'it clicked');

  await page.locator('.eq-gain').fill('-6');
  await page.keyboard.press('Enter');
  await isAt(-6);
  await page.keyboard.press('Control+z');
  await until('the dragged gain', () => level() > 11);
  await page.keyboard.press('Control+z');
  await isAt(0);
});

test('without the tab a stored EQ sounds all the same', async (t) => {
  const eq = { type: 'parametricEq', params: { frequency: TONE, gainDb: 6, q: 1 } };
  const { app, page } = await showWith({ chain: [eq] }, false);
  t.after(app.close);
  await isAt(6);
  assert.equal(await page.getByRole('tab', { name: 'Processing' }).count(), 0);
});
