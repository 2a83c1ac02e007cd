import type { Protocol } from 'devtools-protocol';
import type { Rect, Size } from '../platform';
import { type DebuggingPipe, unlessGone } from './browser/debugging-pipe';
import type { EmptyWindow } from './empty-window';

/** While the operator drags a border, the window is left alone. */
const SETTLED_MS = 200;
/** Only asking tells when a test driver resizes a window that nobody sees. */
const UNSEEN_MS = 250;

/** A window as the desktop's window manager knows it. */
export interface WindowFrame {
  place(bounds: Rect): Promise<void>;
  /** The window may have another size: a smaller one than its least springs back. */
  resized(): void;
  /** Brings the window back when it is minimised. */
  restore(): Promise<void>;
  toggleFullScreen(): Promise<void>;
}

/** `onSize` hears the first size and each one that the window settles on. */
export function createWindowFrame(
  browser: DebuggingPipe,
  { targetId, page }: EmptyWindow,
  { minSize, visible }: { minSize: Size; visible: boolean },
  onSize: (size: Size) => Promise<void>,
): WindowFrame {
  let settled: NodeJS.Timeout | undefined;
  let placed = false;

  const getWindow = () => browser.send('Browser.getWindowForTarget', { targetId });
  const setBounds = async (bounds: Protocol.Browser.Bounds) => {
    const { windowId } = await getWindow();
    await browser.send('Browser.setWindowBounds', { windowId, bounds });
  };

  async function settle(): Promise<void> {
    if (!placed) return;
    const { windowState, width = 0, height = 0 } = (await getWindow()).bounds;
    const size = { width, height };
    if (windowState === 'normal') {
      size.width = Math.max(width, minSize.width);
      size.height = Math.max(height, minSize.height);
      if (size.width > width || size.height > height) await setBounds(size);
    }
    await onSize(size);
  }

  const asking = visible ? undefined : setInterval(() => unlessGone(settle()), UNSEEN_MS);
  page.ended.then(() => {
    clearTimeout(settled);
    clearInterval(asking);
  });

  return {
    async place({ x, y, width, height }) {
      await setBounds({ left: x, top: y, width, height });
      placed = true;
      await onSize({ width, height });
    },
    resized() {
      clearTimeout(settled);
      settled = setTimeout(() => unlessGone(settle()), SETTLED_MS);
    },
    async restore() {
      const { windowState } = (await getWindow()).bounds;
      if (windowState === 'minimized') await setBounds({ windowState: 'normal' });
    },
    async toggleFullScreen() {
      const { windowState } = (await getWindow()).bounds;
      // One that was maximised before is so again.
      await setBounds({ windowState: windowState === 'fullscreen' ? 'normal' : 'fullscreen' });
    },
  };
}
