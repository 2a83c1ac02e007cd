import type { Session } from '../browser/debugging-pipe';

/** Where a page keeps the function that takes texts of the application. */
export const PAGE_TEXTS = 'desktop.texts';

/**
 * Lets the page hear the texts that the application hands it through the browser's debugging pipe.
 * Runs inside pages, so it uses nothing from outside.
 */
export function hearTexts(pageTexts: string): (listener: (text: string) => void) => void {
  let hear: (text: string) => void = () => {};
  Object.defineProperty(window, Symbol.for(pageTexts), { value: (text: string) => hear(text) });
  return (listener) => {
    hear = listener;
  };
}

/** A page that is about to go doesn't get it any more, and needs it no more. */
export async function handText(page: Session, text: string): Promise<void> {
  const key = `Symbol.for(${JSON.stringify(PAGE_TEXTS)})`;
  const expression = `window[${key}]?.(${JSON.stringify(text)})`;
  await page.send('Runtime.evaluate', { expression }).catch(() => {});
}
