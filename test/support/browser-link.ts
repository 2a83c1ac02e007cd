import { readFile } from 'node:fs/promises';
import { type Browser, chromium, type Page } from 'playwright-core';

export interface BrowserLink {
  /** The pages that are open now; none while the browser isn't there. */
  pages(): Promise<Page[]>;
  end(): Promise<void>;
}

/** Connects Playwright to the browser of an application, and anew when that has got another one. */
export function linkToBrowser(portFile: string): BrowserLink {
  let browser: Browser | undefined;

  return {
    async pages() {
      if (!browser?.isConnected()) browser = await connect(portFile);
      return browser?.contexts().flatMap((context) => context.pages()) ?? [];
    },
    async end() {
      await browser?.close();
    },
  };
}

async function connect(portFile: string): Promise<Browser | undefined> {
  const [port, address] = await readFile(portFile, 'utf8').then(
    (text) => text.split('\n'),
    () => [],
  );
  if (!port || !address) return undefined;
  // A browser that was killed has left its file behind.
  const browser = await chromium
    .connectOverCDP(`ws://127.0.0.1:${port}${address}`)
    .catch(() => undefined);
  // Without a listener Playwright itself would answer the pages' closing questions.
  for (const context of browser?.contexts() ?? []) context.on('dialog', () => {});
  return browser;
}
