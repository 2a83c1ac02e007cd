import type { Desktop } from '../platform';
import {
  type BrowserOptions,
  type BrowserProcess,
  startBrowser,
  type VirtualDisplay,
} from './browser-process';
import { toDisplay } from './displays';
import { findBrowsers } from './find-browser';
import { type EmptyWindow, furnishWindow } from './window';

export type { VirtualDisplay };
export { findBrowsers };

export interface ChromiumOptions extends Omit<BrowserOptions, 'displays'> {
  /** Displays that nobody sees, for tests; else the machine's own where it has a screen. */
  displays?: readonly VirtualDisplay[];
}

/** A desktop whose windows are drawn by the Chromium-family browser of this machine. */
export async function startChromium(options: ChromiumOptions): Promise<Desktop> {
  const displays = options.displays ?? [{ x: 0, y: 0, width: 1920, height: 1080 }];
  const browser = await startAnyBrowser({ ...options, displays });
  const { pipe } = browser;
  const emptyWindows = new Map<string, (window: EmptyWindow) => void>();

  pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId } }) => {
    emptyWindows.get(targetId)?.({ targetId, session: pipe.session(sessionId) });
  });
  await pipe.send('Target.setDiscoverTargets', { discover: true });

  let ending = false;
  return {
    visible: false,

    async displays() {
      const { screenInfos } = await pipe.send('Emulation.getScreenInfos');
      return screenInfos.map(toDisplay).sort((a, b) => Number(b.primary) - Number(a.primary));
    },

    async createWindow(windowOptions) {
      const { targetId } = await pipe.send('Target.createTarget', {
        url: 'about:blank',
        newWindow: true,
      });
      const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true });
      return furnishWindow(pipe, { targetId, session: pipe.session(sessionId) }, windowOptions);
    },

    onLost(listener) {
      let wanted = true;
      browser.ended.then(() => {
        if (wanted && !ending) listener();
      });
      return () => {
        wanted = false;
      };
    },

    async end() {
      ending = true;
      await pipe.send('Browser.close').catch(() => undefined);
      await browser.ended;
    },
  };
}

async function startAnyBrowser(options: BrowserOptions): Promise<BrowserProcess> {
  const programs = findBrowsers();
  for (const program of programs) {
    const browser = await startBrowser(program, options).catch(() => null);
    if (browser) return browser;
  }
  throw new Error(
    programs.length === 0
      ? 'No Chromium-family browser was found. Install Chromium, Chrome or Edge.'
      : `The browser does not start: ${programs.join(', ')}`,
  );
}
