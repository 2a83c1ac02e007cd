import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { after, before, test } from 'node:test';
import type { Page } from 'playwright-core';
import { type RunningTavolen, startTavolen } from '../support/app';
import { typeNumber } from '../support/build-cues';
import { captureSound } from '../support/capture';
import { makeMedia } from '../support/media';
import { runMenu, selectCue, startWithShow } from '../support/steps';
import { until, untilEqual } from '../support/until';

const sound = captureSound(4);
const table = [
  { output: 1, name: 'Out 1', leftSource: '1', rightSource: '0', gainDb: 0 },
  { output: 2, name: 'Out 2', leftSource: '0', rightSource: '2', gainDb: 0, shelf: 7 },
  { output: 70, name: 'Far' },
];
let app: RunningTavolen;
let page: Page;
let saved = '';

before(async () => {
  const file = await makeMedia({ type: 'wav', seconds: 60, sound: ['steady'] });
  const cue = (name: string, fields?: object) => ({
    id: name,
    number: name,
    name,
    type: 'Audio',
    file,
    ...fields,
  });
  const fade = { type: 'Fade', actionCueId: 'Third', fadeGainDb: -60, fadeGainTime: 60 };
  const songs = [cue('First', { mixerOutputRouting: table }), cue('Second'), cue('Third')];
  const cues = [...songs, { ...fade, id: 'Soften', number: 'Soften', name: 'Soften' }];
  [app, page] = await startWithShow({ cues }, { args: sound.args });
});
after(() => app.close());

const strip = (output: number) => page.locator(`.mixer-strip[data-output="${output}"]`);

async function type(field: string, text: string, output?: number): Promise<void> {
  const scope = output === undefined ? page : strip(output);
  await typeNumber(scope.locator(field), text);
}

test('the mixer writes what was changed and nothing else, for the cue that was shown', async () => {
  await selectCue(page, 'First');
  await page.getByRole('tab', { name: 'Mixer' }).click();
  await page.locator('#goBtn').click();
  await until('the cue', () => sound.lastOn(1) > 0.4);
  await selectCue(page, 'First');

  await strip(2).locator('.out-name').dblclick();
  await page.keyboard.insertText('Front\nof <house>');
  await page.keyboard.press('Enter');
  await type('.output-db', '-6', 2);
  await type('.source-left', '17', 2);
  await type('.source-left', 'p', 1);
  await type('#mixerSourceDbText', 'x');
  await until('the new level', () => {
    const level = 0.5 * 10 ** (-6 / 20);
    // Both sides reach this output now.
    return Math.abs(sound.lastOn(2) - 2 * level) < 1e-3;
  });

  // The next cue is selected while a level is being typed.
  await page.locator('#mixerSourceDbText').fill('-6.5');
  await page.evaluate(() => document.getElementById('goBtn')?.click());
  await runMenu(page, 'save');
  [, saved = ''] = (await page.getByText('Saved show to').innerText()).split('Saved show to ');
  const [first, ...others] = JSON.parse(readFileSync(saved, 'utf8')).cues;
  const changed = { ...table[1], name: 'Front of <house>', gainDb: -6, leftSource: '2' };
  assert.deepEqual(first.mixerOutputRouting, [table[0], changed, table[2]]);
  assert.equal(first.mixerSourceDb, -6.5);
  assert.equal(first.mixerAssignLeft, undefined);
  for (const other of others) {
    assert.deepEqual([other.mixerSourceDb, other.mixerOutputRouting], [undefined, undefined]);
  }
});

test('a fader is heard while it is dragged, stays with its cue, then Space is GO again', async () => {
  await selectCue(page, 'First');
  const fader = strip(1).locator('.output-fader');
  const box = await fader.boundingBox();
  assert.ok(box);
  const x = box.x + box.width / 2;
  // At 0 dB, beside the middle of the knob.
  await page.mouse.move(x, 4 + box.y + 8 + (box.height - 16) / 7);
  await page.mouse.down();
  await page.mouse.move(x + 1, 5 + box.y + 8 + (box.height - 16) / 7);
  assert.equal(await fader.inputValue(), '0');
  await page.mouse.move(x, box.y + box.height * 0.6, { steps: 5 });
  await until('less sound', () => sound.lastOn(1) < 0.1);

  // Meanwhile another window gets the focus, and GO moves the selection on.
  await page.evaluate(() => window.dispatchEvent(new Event('blur')));
  await page.locator('.cue-row').nth(1).dispatchEvent('click');
  await page.mouse.move(x, box.y + box.height * 0.9, { steps: 5 });
  await page.mouse.up();
  await untilEqual(() => page.locator('#mixerCueTitle').textContent(), 'Second - Second');
  assert.equal(await strip(1).locator('.output-db').inputValue(), '0.0');
  assert.equal(await page.evaluate(() => document.activeElement?.tagName), 'BODY');
});

test('each press on the arrows of Channels adds a strip, then Space is GO again', async () => {
  await type('#mixerChannelCount', '12');
  await strip(13).waitFor({ state: 'detached' });
  const box = await page.locator('#mixerChannelCount').boundingBox();
  assert.ok(box);
  await page.mouse.click(box.x + box.width * 0.87, box.y + box.height * 0.3);
  await page.keyboard.press('ArrowUp');
  await strip(14).waitFor();
  await page.keyboard.press('Space');
  await untilEqual(() => page.locator('#mixerCueTitle').textContent(), 'Third - Third');
});

test('a Fade goes on when its fader is touched, and ends with a level that is typed', async () => {
  const level = page.locator('#mixerSourceDbText');
  const fader = page.locator('#mixerSourceDb');
  const fading = async () => {
    const before = await level.inputValue();
    await until('the Fade', async () => (await level.inputValue()) !== before);
  };
  for (const name of ['Third', 'Soften']) {
    await selectCue(page, name);
    await page.locator('#goBtn').click();
  }
  await selectCue(page, 'Third');
  await page.getByRole('tab', { name: 'Mixer' }).click();
  await fading();
  const box = await fader.boundingBox();
  assert.ok(box);
  const share = (10 - Number(await fader.inputValue())) / 110;
  const [x, y] = [box.x + box.width / 2, box.y + 8 + share * (box.height - 16)];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await fading();
  await page.mouse.move(x + 1, y + 1);
  await page.mouse.up();
  await fading();
  await level.click();
  await fading();
  await page.keyboard.type('-3');
  await page.keyboard.press('Enter');
  assert.equal(await level.inputValue(), '-3.0');
});

test('an output keeps its name for all cues of the show', async (t) => {
  const again = await startTavolen({ args: [saved] });
  t.after(again.close);
  const reopened = await again.page('workspace');
  await selectCue(reopened, 'Third');
  await reopened.getByRole('tab', { name: 'Mixer' }).click();
  const name = reopened.locator('.mixer-strip[data-output="2"] .out-name');
  await name.getByText('Front of <house>').waitFor();
});
