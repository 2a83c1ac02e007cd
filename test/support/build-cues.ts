/** Builds cues as the operator does: with the buttons, the inspector and the mouse. */
import assert from 'node:assert/strict';
import type { Locator, Page } from 'playwright-core';
import { NUMBERS } from '../../app/page/number-field';
import { drawn } from './steps';
import { until } from './until';

/** What is entered in the inspector, by the id of the field. Lists take a part of the choice's text. */
export type Entries = Readonly<Record<string, string | true>>;

const CONTROL_CUES = ['Play', 'Pause', 'Stop', 'Fade', 'Release'];

export async function addCue(page: Page, type: string, entries: Entries): Promise<void> {
  const tools = page.locator('.cue-tools');
  const rows = page.locator('.cue-row');
  // Of the list that is shown by now: another one may just have been opened.
  await drawn(page);
  const before = await rows.count();
  if (CONTROL_CUES.includes(type)) {
    await tools.getByRole('button', { name: 'Control' }).click();
    await page.getByRole('menuitem', { name: `${type} Cue` }).click();
  } else await tools.getByRole('button', { name: type, exact: true }).click();
  await until(`a new ${type} cue`, async () => (await rows.count()) > before);
  for (const [id, entry] of Object.entries(entries)) await enter(page, id, entry);
}

/** Opens the tab on which the field stands. */
export async function enter(page: Page, id: string, entry: string | true): Promise<void> {
  const field = page.locator(`#${id}`);
  const { tab, kind } = await field.evaluate(
    (element, numbers) => ({
      tab: element.closest('.tab-content')?.id,
      kind: element.matches(numbers) ? 'number' : element.tagName,
    }),
    NUMBERS,
  );
  await page.locator(`[role="tab"][aria-controls="${tab}"]`).click();
  if (entry === true) await field.check();
  else if (kind === 'SELECT') await choose(field, entry);
  else if (kind === 'number') await typeNumber(field, entry);
  else {
    await field.fill(entry);
    await field.press('Enter');
  }
}

/** Clicks into the number and types: what stood there has to go by itself. */
export async function typeNumber(field: Locator, text: string): Promise<void> {
  await field.click();
  await field.page().keyboard.type(text);
  await field.press('Enter');
}

/** Chooses the first entry that has this text in it, once it is there. */
export async function choose(list: Locator, text: string): Promise<void> {
  const label = await until(`the choice ${text}`, async () => {
    const entries = await list.locator('option').allTextContents();
    return entries.find((entry) => entry.includes(text));
  });
  await list.selectOption({ label });
}

/** Drags a grip of the cue editor from its middle to a share of the waveform's width and height. */
export async function dragGrip(page: Page, grip: string, x: number, y = 0.5): Promise<void> {
  const wave = await page.locator('#cueEditorWaveform').boundingBox();
  const box = await page.locator(`[data-grip="${grip}"]`).boundingBox();
  assert.ok(wave && box, `There is no ${grip}.`);
  await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2);
  await page.mouse.down();
  await page.mouse.move(wave.x + wave.width * x, wave.y + wave.height * y, { steps: 5 });
  await page.mouse.up();
  await drawn(page);
}
