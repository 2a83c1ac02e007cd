import type { Page } from 'playwright-core';

declare global {
  /** In a page: how long something takes, from the call to the task after the next frame. */
  function pageTimeOf(run: () => unknown): Promise<number>;
}

/** Lets functions that run in the page measure. */
export async function measureIn(page: Page): Promise<void> {
  // Functions reach the page as tsx has compiled them, with a helper that isn't there.
  await page.evaluate('globalThis.__name = (named) => named');
  await page.evaluate(() => {
    const untilDrawn = () =>
      new Promise<void>((drawn) => {
        requestAnimationFrame(() => setTimeout(drawn));
      });
    globalThis.pageTimeOf = async (run) => {
      await untilDrawn();
      const begin = performance.now();
      run();
      await untilDrawn();
      return performance.now() - begin;
    };
  });
}
