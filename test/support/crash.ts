import type { Page } from 'playwright-core';
import { until } from './until';

/**
 * Crashes the page and loads it again, as the operator does. Playwright gives a crashed page up, so
 * what it is asked from then on goes through the returned function.
 */
export async function crashAndLoadAgain(
  page: Page,
): Promise<(expression: string) => Promise<unknown>> {
  const browser = await page.context().newCDPSession(page);
  const crashed = page.waitForEvent('crash');
  browser.send('Page.crash').catch(() => {});
  await crashed;
  const evaluate = async (expression: string) => {
    const asked = browser.send('Runtime.evaluate', { expression, awaitPromise: true });
    return (await asked.catch(() => undefined))?.result.value;
  };
  await until('the button that loads it again', () =>
    // The button is there a moment before a click on it does anything.
    evaluate(`[...document.querySelectorAll('button')]
      .some((button) => button.onclick && button.dispatchEvent(new Event('click')))`),
  );
  return evaluate;
}
