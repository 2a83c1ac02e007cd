import type { DebuggingPipe } from '../browser/debugging-pipe';
import type { EmptyWindow } from '../empty-window';
import { isInFrontOf, type Keyboard } from './keyboard';
import { findFilmsOn } from './places';

/**
 * Whether a window of the operator has the keyboard. Where the system doesn't tell, it is the one that was
 * used last, unless a film covers it.
 */
export async function hasKeyboard(
  browser: DebuggingPipe,
  keyboard: Keyboard,
  window: EmptyWindow,
): Promise<boolean> {
  const now = await keyboard.everybody?.look();
  if (now) return now.active?.of === 'operator' && now.active.window === window;
  if (keyboard.lastUsed !== window) return false;
  const typist = { of: 'operator', window } as const;
  const films = await findFilmsOn(browser, keyboard, typist);
  return !films.some((film) => isInFrontOf(film, typist));
}
