/** What the operator does in many tests. */
import type { Page } from 'playwright-core';
import type { RunningTavolen } from './app';

/** From the start window into a new show. */
export async function newProject(app: RunningTavolen): Promise<Page> {
  await leaveBy(await app.page('start'), 'New Project');
  return app.page('workspace');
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

/** Runs an entry of the workspace's menus by its name, like "saveAs". */
export async function runMenu(page: Page, action: string): Promise<void> {
  await page.locator(`[data-menu-action="${action}"]`).dispatchEvent('click');
}
