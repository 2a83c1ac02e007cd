import { pathToFileURL } from 'node:url';
import type { HiddenPage, HiddenPageOptions } from '../platform';
import { type DebuggingPipe, unlessGone } from './browser/debugging-pipe';

/** The browser makes hidden pages only once it has shown a window. */
export async function openHiddenPage(
  browser: DebuggingPipe,
  { page: file, beforePage }: HiddenPageOptions,
): Promise<HiddenPage> {
  const { targetId } = await browser.send('Target.createTarget', {
    url: 'about:blank',
    hidden: true,
  });
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true });
  const page = browser.page(sessionId);
  const close = () => unlessGone(browser.send('Target.closeTarget', { targetId }));
  page.on('Inspector.targetCrashed', close);

  await page.send('Page.enable');
  await page.send('Page.addScriptToEvaluateOnNewDocument', { source: `(${beforePage})()` });
  await page.send('Page.navigate', { url: pathToFileURL(file).href });
  return {
    closed: page.ended,
    async close() {
      await close();
      await page.ended;
    },
  };
}
