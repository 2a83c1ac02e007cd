import { randomUUID } from 'node:crypto';
import type { WindowOptions } from '../platform';
import { type DebuggingPipe, type Session, unlessGone } from './browser/debugging-pipe';
import { emptyPage } from './page/own-pages';

/** A new window that shows nothing yet, and the way to speak with its page. */
export interface EmptyWindow {
  targetId: string;
  page: Session;
  /** Stands in the address that the window was opened for, and in no other one. */
  mark: string;
}

export type OpenEmptyWindow = (
  look: Pick<WindowOptions, 'title' | 'background'>,
  open: (address: string) => Promise<unknown>,
) => Promise<EmptyWindow>;

/**
 * Opens the application's windows and refuses every other one, whether a page, a key or a dropped
 * file asked for it. What is returned opens one: `open` makes the browser show an address in a window
 * of its own.
 */
export async function openEmptyWindows(browser: DebuggingPipe): Promise<OpenEmptyWindow> {
  const awaited = new Set<{
    address: string;
    mark: string;
    resolve(window: EmptyWindow): void;
  }>();

  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, type, url } }) => {
    if (type !== 'page') return;
    const page = browser.page(sessionId);
    const asked = [...awaited].find(({ address }) => address === url);
    if (asked) awaited.delete(asked);
    else unlessGone(page.send('Emulation.setScriptExecutionDisabled', { value: true }));
    unlessGone(page.send('Runtime.runIfWaitingForDebugger'));
    if (asked) asked.resolve({ targetId, page, mark: asked.mark });
    // Closed while it waits, a window would hang the page that opened it.
    else unlessGone(browser.send('Target.closeTarget', { targetId }));
  });
  await browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }],
  });

  return (look, open) =>
    new Promise((resolve, reject) => {
      const mark = randomUUID();
      const address = emptyPage(look, mark);
      const asked = { address, mark, resolve };
      awaited.add(asked);
      open(address).catch((error) => {
        awaited.delete(asked);
        reject(error);
      });
    });
}
