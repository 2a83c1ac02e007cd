import type { Protocol } from 'devtools-protocol';
import type { Size, WindowOptions } from '../platform';
import type { DebuggingPipe } from './debugging-pipe';

/** While the operator drags a border, the window is left alone. */
const SETTLED_MS = 200;
/** Only asking tells when a test driver resizes a window that nobody sees. */
const UNSEEN_MS = 250;

/** A window as the desktop's window manager knows it. */
export interface WindowFrame {
  /** The window may have another size: a smaller one than its least springs back. */
  resized(): void;
  /** Brings the window back when it is minimised. */
  restore(): Promise<void>;
  toggleFullScreen(): Promise<void>;
  end(): void;
}

/** Places the window. `onSize` hears its first size and each one that it settles on. */
export async function frameWindow(
  browser: DebuggingPipe,
  targetId: string,
  { bounds, minSize }: Pick<WindowOptions, 'bounds' | 'minSize'>,
  visible: boolean,
  onSize: (size: Size) => Promise<void>,
): Promise<WindowFrame> {
  const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId });
  const setBounds = (next: Protocol.Browser.Bounds) =>
    browser.send('Browser.setWindowBounds', { windowId, bounds: next });
  const getBounds = async () =>
    (await browser.send('Browser.getWindowBounds', { windowId })).bounds;

  let windowed: Protocol.Browser.WindowState = 'normal';
  let settled: NodeJS.Timeout | undefined;

  async function settle(): Promise<void> {
    const { windowState, width = 0, height = 0 } = await getBounds();
    const size = { width, height };
    if (windowState === 'normal') {
      size.width = Math.max(width, minSize.width);
      size.height = Math.max(height, minSize.height);
      if (size.width > width || size.height > height) await setBounds(size);
    }
    await onSize(size);
  }

  const { x, y, width, height } = bounds;
  await setBounds({ left: x, top: y, width, height });
  await onSize({ width, height });
  // The window may have closed when its turn comes.
  const trySettling = () => settle().catch(() => undefined);
  const asking = visible ? undefined : setInterval(trySettling, UNSEEN_MS);

  return {
    resized() {
      clearTimeout(settled);
      settled = setTimeout(trySettling, SETTLED_MS);
    },
    async restore() {
      const { windowState } = await getBounds();
      if (windowState === 'minimized') await setBounds({ windowState: 'normal' });
    },
    async toggleFullScreen() {
      const { windowState = 'normal' } = await getBounds();
      if (windowState !== 'fullscreen') windowed = windowState;
      await setBounds({ windowState: windowState === 'fullscreen' ? windowed : 'fullscreen' });
    },
    end() {
      clearTimeout(settled);
      clearInterval(asking);
    },
  };
}
