import type { Protocol } from 'devtools-protocol';
import type { Display } from '../platform';
import type { Session } from './debugging-pipe';

/** Whether there is a screen on which windows can appear. */
export function hasScreen(
  system: NodeJS.Platform,
  environment: Readonly<Record<string, string | undefined>>,
): boolean {
  if (system === 'win32' || system === 'darwin') return true;
  return Boolean(environment.DISPLAY || environment.WAYLAND_DISPLAY);
}

/** The primary one first. */
export async function listDisplays(browser: Session): Promise<Display[]> {
  const { screenInfos } = await browser.send('Emulation.getScreenInfos').catch((error: Error) => {
    if (!/wasn't found/.test(error.message)) throw error;
    const name = 'The browser that draws the windows (Edge, Chrome or Chromium)';
    throw new Error(`${name} is too old for video outputs. Update it to version 141 or later.`);
  });
  return screenInfos.map(toDisplay).sort((a, b) => Number(b.primary) - Number(a.primary));
}

function toDisplay(screen: Protocol.Emulation.ScreenInfo): Display {
  return {
    id: screen.id,
    label: screen.label,
    primary: screen.isPrimary,
    bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
    workArea: {
      x: screen.availLeft,
      y: screen.availTop,
      width: screen.availWidth,
      height: screen.availHeight,
    },
    scaleFactor: screen.devicePixelRatio,
  };
}
