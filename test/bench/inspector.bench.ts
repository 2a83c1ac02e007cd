import type { Page } from 'playwright-core';
import type { RunningTavolen } from '../support/app';
import { startWithShow } from '../support/steps';
import { showFigure } from './figures';
import { measureIn } from './page-time';

const RUNS = 20;

/** Every tenth cue has a problem. */
async function openShow(count: number): Promise<[RunningTavolen, Page]> {
  const cues = Array.from({ length: count }, (_, row) => ({
    type: row % 10 === 9 ? 'Stop' : 'Hold',
    number: `${row + 1}`,
    name: `Cue ${row + 1}`,
    duration: '00:10',
  }));
  const [app, page] = await startWithShow({ cues });
  await measureIn(page);
  await page.locator('.cue-row').first().click();
  return [app, page];
}

function typeLetter(): Promise<number> {
  document.getElementById('propName')?.focus();
  return pageTimeOf(() => document.execCommand('insertText', false, 'a'));
}

function selectNext(): Promise<number> {
  const press = { key: 'ArrowDown', bubbles: true };
  return pageTimeOf(() => document.body.dispatchEvent(new KeyboardEvent('keydown', press)));
}

function colour(): Promise<number> {
  const picker = document.getElementById('propColor') as HTMLInputElement;
  const colours = ['#ff0000', '#00ff00'];
  picker.value = colours.find((one) => one !== picker.value) ?? '';
  return pageTimeOf(() => picker.dispatchEvent(new Event('change', { bubbles: true })));
}

const [smallApp, small] = await openShow(100);
const [middleApp, middle] = await openShow(500);
const [bigApp, big] = await openShow(5_000);
const beside = (measure: () => Promise<number>, other: Page) => async () =>
  (await big.evaluate(measure)) / (await other.evaluate(measure));

await showFigure({
  name: 'A letter into a name, 5000 cues beside 100',
  atMost: 2.5,
  runs: RUNS,
  measure: beside(typeLetter, small),
});
for (const page of [small, big]) {
  await page.locator('#propName').press('Enter');
  await page.getByRole('tab', { name: 'Automation' }).click();
}
await showFigure({
  name: 'Show the triggers of the next cue, 5000 cues beside 100',
  atMost: 2.5,
  runs: RUNS,
  measure: beside(selectNext, small),
});
for (const page of [middle, big]) {
  await page.getByRole('tab', { name: 'General' }).click();
  await page.locator('.cue-row').first().click();
  await page.keyboard.press('Control+a');
}
await showFigure({
  name: 'A colour for 5000 selected cues beside 500',
  atMost: 15,
  runs: RUNS,
  measure: beside(colour, middle),
});
await Promise.all([smallApp, middleApp, bigApp].map((app) => app.close()));
