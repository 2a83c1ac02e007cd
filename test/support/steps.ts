/** What the operator does in many tests. */
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { type RunningTavolen, startTavolen, type TavolenOptions } from './app';
import { temporaryFolder } from './temporary-folder';
import { until } from './until';

/** A user-data folder in whose settings nothing asks before cues are stopped. */
export function withoutStopQuestion(): string {
  const userData = temporaryFolder();
  const settings = { confirmations: { stopAllRunningCues: false } };
  writeFileSync(path.join(userData, 'settings.json'), JSON.stringify(settings));
  return userData;
}

/** Puts into a user-data folder what a crash has left of a show that was never saved. */
export function leaveUnsavedShow(userData: string, cues: readonly object[]): void {
  const folder = path.join(userData, 'Recovery');
  mkdirSync(folder);
  const name = `${createHash('sha1').update('untitled').digest('hex')}.recovery.json`;
  const snapshot = { projectPath: '', data: JSON.stringify(cues) };
  writeFileSync(path.join(folder, name), JSON.stringify(snapshot));
}

/** Starts the application with a show of these contents, which is open then. */
export async function startWithShow(
  show: object,
  { args = [], ...options }: TavolenOptions = {},
): Promise<[RunningTavolen, Page]> {
  const file = path.join(temporaryFolder(), 'test.tavl');
  writeFileSync(file, JSON.stringify(show));
  const app = await startTavolen({ ...options, args: [file, ...args] });
  try {
    const page = await app.page('workspace');
    await page.getByText('Show loaded').waitFor();
    return [app, page];
  } catch (error) {
    // Nobody has it yet who could end it, and the test would never end either.
    await app.close();
    throw error;
  }
}

/** From the start window into a new show, once the workspace listens to the operator. */
export async function newProject(app: Pick<RunningTavolen, 'page'>): Promise<Page> {
  await leaveBy(await app.page('start'), 'New Project');
  const page = await app.page('workspace');
  await page.locator('#drawer', { hasText: /Tavolen \S+ ready/ }).waitFor({ state: 'attached' });
  return page;
}

/** Opens the settings window on this page of it. */
export async function openSettings(
  app: Pick<RunningTavolen, 'page'>,
  from: Page,
  name: string,
): Promise<Page> {
  await from.evaluate((name) => PageBridge.openSettings(name), name);
  const page = await app.page('settings');
  await page.locator(`[data-page="${name}"][aria-current="page"]`).waitFor();
  return page;
}

/** Changes settings in this way, and waits until the workspace goes by them. */
export async function changeSettings(
  workspace: Page,
  change: () => Promise<unknown>,
): Promise<void> {
  // A show that was opened has brought its devices in the same way.
  const applied = workspace.locator('#drawer > *', { hasText: 'Settings applied' });
  const before = await applied.count();
  await change();
  await applied.nth(before).waitFor({ state: 'attached' });
}

/** Clicks the button that makes the page's window go, and waits until it has gone. */
export async function leaveBy(page: Page, button: string): Promise<void> {
  const gone = page.waitForEvent('close');
  // The window may go while Playwright still waits for the click to end.
  page
    .getByRole('button', { name: button })
    .click()
    .catch(() => {});
  await gone;
}

/** Clicks the row of this name, and waits until the page shows its cue. */
export const selectCue = (page: Page, name: string) =>
  clickAndSee(page.locator('.cue-name-text').getByText(name, { exact: true }));

/**
 * Clicks what brings other fields, and waits until they are there: what is written sooner goes into
 * those before them, which may have the same labels.
 */
export async function clickAndSee(target: Locator): Promise<void> {
  await target.click();
  await drawn(target.page());
}

/** Pages draw once a frame, so what was done last can be seen after the next one. */
export function drawn(page: Page): Promise<void> {
  return page.evaluate(
    () =>
      new Promise<void>((seen) => requestAnimationFrame(() => requestAnimationFrame(() => seen()))),
  );
}

/** The rows of a group that plays all of these at once; also the rows of groups inside it. */
export function allGroup(name: string, children: readonly object[]): object[] {
  return [
    { id: name, number: name, name, type: 'Group', groupPlaybackMode: 'All' },
    ...children.map((child) => ({ parentId: name, level: 1, ...child })),
  ];
}

/** Saves by the keyboard, wherever the focus is, and answers what the show's file holds. */
export async function saveShow(page: Page, file: string): Promise<string> {
  const saved = page.locator('#drawer').getByText('Saved show to');
  const before = await saved.count();
  await page.keyboard.press('Control+s');
  await until('the saved show', async () => (await saved.count()) > before);
  return readFileSync(file, 'utf8');
}

/** Runs an entry of the workspace's menus by its name, like "saveAs". */
export async function runMenu(page: Page, action: string): Promise<void> {
  await page.locator(`[data-menu-action="${action}"]`).dispatchEvent('click');
}
