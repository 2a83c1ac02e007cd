import { createSignal } from '../../../morvane-core/signal';
import type { Session } from '../browser/debugging-pipe';

/** Asked for with a user's gesture: without one, the browser closes a page that wants to stay. */
const STAY = {
  expression: `addEventListener('beforeunload', (event) => event.preventDefault())`,
  userGesture: true,
};

/**
 * Reports when the operator wants to close the page's window, which then stays open. Returns how
 * to listen; without a listener the window closes.
 */
export function watchCloseRequests(page: Session): (listener: () => void) => () => void {
  const closeRequested = createSignal();
  const stay = () => page.send('Runtime.evaluate', STAY).catch(() => undefined);
  // The browser asks the same question before it goes to another address.
  let leaving = false;

  page.on('Page.frameStartedNavigating', () => {
    leaving = true;
  });
  page.on('Page.frameStoppedLoading', () => {
    leaving = false;
  });
  page.on('Page.frameNavigated', ({ frame }) => {
    leaving = false;
    // What stands in for a crashed page has nothing to lose.
    if (closeRequested.heard && frame.url.startsWith('file:')) stay();
  });
  page.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return;
    page
      .send('Page.handleJavaScriptDialog', { accept: !leaving && !closeRequested.heard })
      // A test driver may have answered first.
      .catch(() => undefined);
    if (!leaving) closeRequested.emit();
  });

  return (listener) => {
    if (!closeRequested.heard) stay();
    return closeRequested.on(listener);
  };
}
