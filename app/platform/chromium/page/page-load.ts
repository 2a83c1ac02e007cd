import { type Session, unlessGone } from '../browser/debugging-pipe';

export interface PageLoads {
  /** Resolves once a page of the application has finished loading. */
  readonly loaded: Promise<void>;
  /** Shows the address. `script` runs before the page's own scripts, in this load alone. */
  load(address: string, script?: string): Promise<void>;
}

/** Refuses every address that the page, its operator or the browser asks for. */
export function guardLoads(page: Session): PageLoads {
  let admitted: string | undefined;
  let installed: { identifier: string } | undefined;
  const guard = () => page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });

  page.on('Fetch.requestPaused', ({ requestId, request }) => {
    // The guard rests until the page is there. A page that begins under it can load no file any more,
    // and so no film, once the browser's network process has died.
    const answer =
      request.url === admitted
        ? page.send('Fetch.disable')
        : page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    admitted = undefined;
    unlessGone(answer);
  });
  let ofApplication = false;
  const loaded = new Promise<void>((resolve) => {
    page.on('Page.loadEventFired', () => {
      if (ofApplication) resolve();
    });
  });

  page.on('Page.frameNavigated', ({ frame }) => {
    ofApplication = frame.url.startsWith('file:');
    unlessGone(guard());
    if (!installed) return;
    unlessGone(page.send('Page.removeScriptToEvaluateOnNewDocument', installed));
    installed = undefined;
  });
  page.on('Page.frameStoppedLoading', () => {
    // There is no way back to what the window showed before.
    unlessGone(page.send('Page.resetNavigationHistory'));
  });

  return {
    loaded,
    async load(asked, script) {
      const address = withCapitalDrive(asked);
      await guard();
      if (script) {
        // It holds a secret, and something may be dropped on the window while the guard rests.
        const source = `if (location.href === ${JSON.stringify(address)}) ${script}`;
        installed = await page.send('Page.addScriptToEvaluateOnNewDocument', { source });
      }
      admitted = address;
      const { errorText } = await page.send('Page.navigate', { url: address });
      if (errorText) throw new Error(`${address} can't be shown: ${errorText}`);
    },
  };
}

/** As the browser writes it for Windows, however the letter of the drive was typed. */
const withCapitalDrive = (address: string) =>
  address.replace(/(?<=^file:\/\/\/)[a-z](?=:)/, (letter) => letter.toUpperCase());
