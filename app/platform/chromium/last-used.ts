import type { Rect } from '../platform';
import type { DebuggingPipe } from './debugging-pipe';
import type { EmptyWindow } from './empty-window';

/** The window that the operator used last, and what may cover it. All windows of a browser share one. */
export interface LastUsed {
  window?: EmptyWindow;
  /** The displays that films fill, by the target ids of their outputs. */
  readonly films: Map<string, Rect>;
  /** Films are in front of windows on their display, until the operator turns to one of these. */
  filmsAreInFront: boolean;
  /** The windows whose pages wait for an answer. They are in front of every film. */
  readonly asking: Set<EmptyWindow>;
}

export function createLastUsed(): LastUsed {
  return { films: new Map(), filmsAreInFront: false, asking: new Set() };
}

/** The operator uses this window. Only where that proves it to be seen, no film is in front of it. */
export function noteUse(lastUsed: LastUsed, window: EmptyWindow, isSeen: boolean): void {
  lastUsed.window = window;
  // A film that makes way for a question comes back.
  if (isSeen && !lastUsed.asking.has(window)) lastUsed.filmsAreInFront = false;
}

/** Has a question seen, whoever caused it. Once it is answered, the films cover its window again. */
export async function showQuestion(
  browser: DebuggingPipe,
  lastUsed: LastUsed,
  window: EmptyWindow,
  isAsking: boolean,
): Promise<void> {
  if (isAsking) lastUsed.asking.add(window);
  else lastUsed.asking.delete(window);
  const films = await findFilmsOn(browser, lastUsed, window);
  if (films.length === 0 || !(isAsking || lastUsed.filmsAreInFront)) return;
  for (const targetId of isAsking ? [window.targetId] : films) {
    await browser.send('Target.activateTarget', { targetId });
  }
}

/** The outputs whose films fill the display that this window is on. */
export async function findFilmsOn(
  browser: DebuggingPipe,
  { films }: LastUsed,
  window: EmptyWindow,
): Promise<string[]> {
  if (films.size === 0) return [];
  const isOn = await locate(browser, window);
  return [...films].flatMap(([output, display]) => (isOn(display) ? [output] : []));
}

/** Returns whether the window has the middle of its bounds on a display. */
export async function locate(
  browser: DebuggingPipe,
  { targetId }: EmptyWindow,
): Promise<(display: Rect) => boolean> {
  const window = await browser.send('Browser.getWindowForTarget', { targetId });
  const { left = 0, top = 0, width = 0, height = 0 } = window.bounds;
  const [x, y] = [left + width / 2, top + height / 2];
  return (display) =>
    x >= display.x &&
    y >= display.y &&
    x < display.x + display.width &&
    y < display.y + display.height;
}
