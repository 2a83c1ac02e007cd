import type { Rect } from '../platform';
import { type DebuggingPipe, unlessGone } from './browser/debugging-pipe';
import type { EmptyWindow } from './empty-window';
import { createHeldKeys, type HeldKeys } from './held-keys';

/** The window that the operator used last, and what may cover it. All windows of a browser share one. */
export interface LastUsed {
  window?: EmptyWindow;
  /** All in which the operator can work. */
  readonly windows: Set<EmptyWindow>;
  /** By the target ids of their outputs. An output stays when its film has ended. */
  readonly films: Map<string, Film>;
  /** The windows whose pages wait for an answer. They are in front of every film. */
  readonly asking: Set<EmptyWindow>;
  /** In which the operator worked when another window came forward with a question. */
  interrupted?: EmptyWindow;
  /** What is typed while a native dialog is open. */
  readonly heldKeys: HeldKeys;
}

interface Film {
  /** The target id of its output. */
  readonly output: string;
  /** The display that it fills now; null while that is unplugged. */
  display(): Rect | null;
  /** It covers the windows on its display, until the operator turns to a window. */
  isInFront: boolean;
}

export function createLastUsed(): LastUsed {
  return { windows: new Set(), films: new Map(), asking: new Set(), heldKeys: createHeldKeys() };
}

/** The operator uses this window. Only where that proves it to be seen, no film is in front of it. */
export function noteUse(lastUsed: LastUsed, window: EmptyWindow, isSeen: boolean): void {
  lastUsed.window = window;
  // A film that makes way for a question comes back.
  if (!isSeen || lastUsed.asking.has(window)) return;
  for (const film of lastUsed.films.values()) film.isInFront = false;
}

/**
 * Has a question seen, whoever caused it. Once it is answered, the films before it are back, and keys
 * are for the window that the operator used.
 */
export async function showQuestion(
  browser: DebuggingPipe,
  lastUsed: LastUsed,
  window: EmptyWindow,
  isAsking: boolean,
): Promise<void> {
  const { asking, heldKeys, windows, interrupted } = lastUsed;
  if (isAsking) asking.add(window);
  else asking.delete(window);
  const films = await findFilmsOn(browser, lastUsed, window);
  if (isAsking) {
    if (films.length === 0) return;
    if (lastUsed.window && lastUsed.window !== window) {
      lastUsed.interrupted = lastUsed.window;
      await heldKeys.holdForText(window.page, true);
    }
    // It gets the keyboard, which its page may not notice.
    lastUsed.window = window;
    await browser.send('Target.activateTarget', { targetId: window.targetId });
    return;
  }
  const before = films.filter(({ isInFront }) => isInFront).map(({ output }) => output);
  if (interrupted) {
    lastUsed.interrupted = undefined;
    await heldKeys.holdForText(window.page, false);
    if (windows.has(interrupted)) {
      lastUsed.window = interrupted;
      // A film in front of it passes the keys on.
      if (before.length === 0) before.push(interrupted.targetId);
    }
  }
  for (const targetId of before) await browser.send('Target.activateTarget', { targetId });
}

/** The films that fill the display that this window is on. */
export async function findFilmsOn(
  browser: DebuggingPipe,
  { films }: LastUsed,
  window: EmptyWindow,
): Promise<Film[]> {
  if (films.size === 0) return [];
  const isOn = await locate(browser, window);
  return [...films.values()].filter(({ display }) => isOn(display()));
}

/** Whether the operator has a window on the display. */
export async function isWorkedOn(
  browser: DebuggingPipe,
  { windows }: LastUsed,
  display: Rect,
): Promise<boolean> {
  for (const window of windows) {
    const isOn = await unlessGone(locate(browser, window));
    if (isOn?.(display)) return true;
  }
  return false;
}

/** Returns whether the window has the middle of its bounds on a display. */
export async function locate(
  browser: DebuggingPipe,
  { targetId }: EmptyWindow,
): Promise<(display: Rect | null) => boolean> {
  const window = await browser.send('Browser.getWindowForTarget', { targetId });
  const { left = 0, top = 0, width = 0, height = 0 } = window.bounds;
  const [x, y] = [left + width / 2, top + height / 2];
  return (display) =>
    display !== null &&
    x >= display.x &&
    y >= display.y &&
    x < display.x + display.width &&
    y < display.y + display.height;
}
