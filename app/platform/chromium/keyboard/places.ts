import type { Display } from '../../platform';
import { hasMiddleOn, toPixels } from '../../rect';
import { type DebuggingPipe, unlessGone } from '../browser/debugging-pipe';
import type { EmptyWindow } from '../empty-window';
import type { Film, Keyboard, Typist } from './keyboard';

/** Answers whether a window has the middle of its bounds on a display. */
type IsOn = (display: Display | null) => boolean;

async function locate(browser: DebuggingPipe, { targetId }: EmptyWindow): Promise<IsOn> {
  const window = await browser.send('Browser.getWindowForTarget', { targetId });
  const { left: x = 0, top: y = 0, width = 0, height = 0 } = window.bounds;
  return (display) => display !== null && hasMiddleOn(display.bounds, { x, y, width, height });
}

/** The films that fill the display on which this window is; none once it has gone. */
export async function findFilmsOn(
  browser: DebuggingPipe,
  { films }: Keyboard,
  { of, window }: Typist,
): Promise<Film[]> {
  if (films.size === 0) return [];
  const isOn: IsOn | undefined =
    of === 'operator'
      ? await unlessGone(locate(browser, window))
      : (display) => display !== null && hasMiddleOn(toPixels(display), window.place);
  return [...films.values()].filter(({ display }) => isOn?.(display()));
}

/** Whether one of these windows, in which the operator works, is on the display. */
export async function isWorkedOn(
  browser: DebuggingPipe,
  windows: Iterable<EmptyWindow>,
  display: Display,
): Promise<boolean> {
  for (const window of windows) {
    const isOn = await unlessGone(locate(browser, window));
    if (isOn?.(display)) return true;
  }
  return false;
}
