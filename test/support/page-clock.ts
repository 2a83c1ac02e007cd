import type { Page } from 'playwright-core';

/** From now on the page's time of day goes on from this one. */
export const setClock = (page: Page, time: string) =>
  page.evaluate((time) => {
    const System = Date;
    const ahead = new System(time).getTime() - System.now();
    globalThis.Date = class extends System {
      constructor(...given: [] | [number]) {
        super(...(given.length > 0 ? (given as [number]) : ([System.now() + ahead] as const)));
      }
    } as typeof Date;
  }, time);
