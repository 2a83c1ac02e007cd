import type { WindowOptions } from '../platform';
import { type DebuggingPipe, type Session, unlessGone } from './debugging-pipe';
import { emptyPage } from './own-pages';

/** A new window that shows nothing yet, and the way to speak with its page. */
export interface EmptyWindow {
  targetId: string;
  page: Session;
}

/**
 * Opens the application's windows and refuses every other one, whether a page, a key or a dropped
 * file asked for it. `open` makes the browser show an address in a window of its own.
 */
export async function openEmptyWindows(
  browser: DebuggingPipe,
  open: (address: string) => Promise<unknown>,
) {
  const awaited: { address: string; resolve(window: EmptyWindow): void }[] = [];

  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, type, url } }) => {
    if (type !== 'page') return;
    const page = browser.page(sessionId);
    const index = awaited.findIndex(({ address }) => address === url);
    const [asked] = index < 0 ? [] : awaited.splice(index, 1);
    if (!asked) unlessGone(page.send('Emulation.setScriptExecutionDisabled', { value: true }));
    unlessGone(page.send('Runtime.runIfWaitingForDebugger'));
    if (asked) asked.resolve({ targetId, page });
    // Closed while it waits, a window would hang the page that opened it.
    else unlessGone(browser.send('Target.closeTarget', { targetId }));
  });
  await browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }],
  });

  return (options: Pick<WindowOptions, 'title' | 'background'>): Promise<EmptyWindow> =>
    new Promise((resolve, reject) => {
      const address = emptyPage(options);
      awaited.push({ address, resolve });
      open(address).catch(reject);
    });
}
