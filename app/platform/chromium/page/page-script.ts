import { holdKeys, PAGE_KEYS } from '../keyboard/held-keys';
import { HELD_FILES, holdFiles } from './file-paths';
import { aimDrags, PAGE_SCALE } from './page-drag';
import { guardPage, type PageMessage } from './page-guard';
import { judgeKey } from './page-keys';
import { hearTexts, PAGE_TEXTS } from './page-texts';

/** The function through which the browser takes a page's messages. Page scripts never see it. */
export const MESSAGE_BINDING = 'tellDesktop';

/**
 * What runs in a page before its own scripts. `scale` is that of its picture, `areKeysHeld` whether
 * they are meant for a native dialog, `beforePage` that of `WindowOptions`; `more` is a function
 * expression that is given the way to tell the desktop something.
 */
export function pageScript(
  title: string,
  { scale, areKeysHeld }: { scale: number; areKeysHeld: boolean },
  beforePage: string,
  more = '() => {}',
): string {
  const texts = {
    title: JSON.stringify(title),
    pageKeys: JSON.stringify(PAGE_KEYS),
    pageScale: JSON.stringify(PAGE_SCALE),
    heldFiles: JSON.stringify(HELD_FILES),
    pageTexts: JSON.stringify(PAGE_TEXTS),
  };
  return `(() => {
    if (window !== top) return;
    const send = ${MESSAGE_BINDING};
    delete window.${MESSAGE_BINDING};
    const tell = (message) => send(JSON.stringify(message));
    // Some builds wrap functions in a call that keeps their names.
    const __name = (named) => named;
    const holdKeys = (${holdKeys})(${texts.pageKeys}, ${areKeysHeld});
    window[Symbol.for(${texts.pageScale})] = ${scale};
    (${aimDrags})(${texts.pageScale});
    (${guardPage})(tell, ${judgeKey}, ${texts.title});
    const pathOf = (${holdFiles})(tell, ${texts.heldFiles});
    (${more})(tell);
    const onText = (${hearTexts})(${texts.pageTexts});
    (${beforePage})({ pathOf, onText, holdKeys });
  })()`;
}

export function readPageMessage(payload: string): PageMessage {
  return JSON.parse(payload);
}
