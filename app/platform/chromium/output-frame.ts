import { setTimeout as wait } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { Rect } from '../platform';
import type { DebuggingPipe } from './debugging-pipe';

/** The window manager carries out a change when it likes. */
const LONGEST_CHANGE_MS = 1000;
const LOOK_MS = 5;

/** The window of an output as the desktop's window manager knows it. */
export interface OutputFrame {
  isFilling(display: Rect): Promise<boolean>;
  fill(display: Rect): Promise<void>;
  isMinimized(): Promise<boolean>;
  minimize(): Promise<void>;
}

export function createOutputFrame(browser: DebuggingPipe, targetId: string): OutputFrame {
  const getWindow = () => browser.send('Browser.getWindowForTarget', { targetId });

  async function setBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { windowId } = await getWindow();
    await browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async function setState(windowState: Protocol.Browser.WindowState): Promise<void> {
    const latest = performance.now() + LONGEST_CHANGE_MS;
    await setBounds({ windowState });
    while (performance.now() < latest) {
      if ((await getWindow()).bounds.windowState === windowState) return;
      await wait(LOOK_MS);
    }
  }

  return {
    async isFilling({ x, y, width, height }) {
      const { bounds } = await getWindow();
      const isThere = bounds.left === x && bounds.top === y;
      const isAsLarge = bounds.width === width && bounds.height === height;
      return bounds.windowState === 'fullscreen' && isThere && isAsLarge;
    },
    async fill({ x, y, width, height }) {
      await setState('normal');
      await setBounds({ left: x, top: y, width, height });
      await setState('fullscreen');
    },
    async isMinimized() {
      return (await getWindow()).bounds.windowState === 'minimized';
    },
    async minimize() {
      await setState('normal');
      await setState('minimized');
    },
  };
}
