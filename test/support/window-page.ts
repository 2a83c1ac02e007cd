import type { Page } from 'playwright-core';
import type { BrowserLink } from './browser-link';
import type { Start } from './program';
import { LIMIT_MS, until } from './until';

/** The page of each window of the application. */
const PAGES = {
  start: 'start-window/start-window.html',
  workspace: 'workspace/workspace.html',
  settings: 'settings/settings.html',
  output: 'video-output/video-output.html',
};

export type PageKind = keyof typeof PAGES;

/** The page of a window once it has loaded; fails when the application has ended before. */
export async function findPage(
  browser: BrowserLink,
  starts: readonly Pick<Start, 'log' | 'hasEnded'>[],
  kind: PageKind,
  route?: string,
): Promise<Page> {
  const search = until(`the ${kind} page`, async () => {
    if (starts.every((start) => start.hasEnded())) throw new Error('Tavolen has ended');
    const pages = await browser.pages();
    return pages.find((page) => shows(page, kind, route));
  });
  const page = await search.catch((error: Error) => {
    error.message += `\n${starts.flatMap(({ log }) => log).join('\n')}`;
    throw error;
  });
  page.setDefaultTimeout(LIMIT_MS);
  await page.waitForLoadState();
  return page;
}

function shows(page: Page, kind: PageKind, route?: string): boolean {
  const { pathname, searchParams } = new URL(page.url());
  return (
    pathname.endsWith(`/${PAGES[kind]}`) &&
    (route === undefined || searchParams.get('route') === route)
  );
}
