import type { Protocol } from 'devtools-protocol';
import type { Display } from '../platform';
import type { Session } from './browser/debugging-pipe';

/** Whether there is a screen on which windows can appear. */
export function hasScreen(
  system: NodeJS.Platform,
  environment: Readonly<Record<string, string | undefined>>,
): boolean {
  if (system === 'win32' || system === 'darwin') return true;
  return Boolean(environment.DISPLAY || environment.WAYLAND_DISPLAY);
}

export type ListDisplays = () => Promise<Display[]>;

/** Answers how to list the connected displays, the primary one first. */
export function createDisplayList(browser: Session): ListDisplays {
  let counted: readonly string[] = [];
  return async () => {
    const screens = await getScreens(browser);
    counted = countDisplays(
      counted,
      screens.map(({ id }) => id),
    );
    return screens.map((screen) => toDisplay(screen, counted.indexOf(screen.id) + 1));
  };
}

/**
 * The displays in the order in which they are numbered. One that has been unplugged keeps its place,
 * or the film that is meant for it would be seen on the next projector.
 */
export function countDisplays(
  before: readonly string[],
  connected: readonly string[],
): readonly string[] {
  const isOneGone =
    connected.length < before.length && connected.every((id) => before.includes(id));
  return isOneGone ? before : connected;
}

async function getScreens(browser: Session): Promise<Protocol.Emulation.ScreenInfo[]> {
  const { screenInfos } = await browser.send('Emulation.getScreenInfos').catch((error: Error) => {
    if (!/wasn't found/.test(error.message)) throw error;
    const name = 'The browser that draws the windows (Edge, Chrome or Chromium)';
    throw new Error(`${name} is too old for video outputs. Update it to version 141 or later.`);
  });
  return screenInfos.sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary));
}

function toDisplay(screen: Protocol.Emulation.ScreenInfo, index: number): Display {
  return {
    id: screen.id,
    index,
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
