import type { DebuggingPipe } from '../browser/debugging-pipe';
import type { EmptyWindow } from '../empty-window';
import { keepKeys } from './keep-keys';
import { isInFrontOf, type Keyboard } from './keyboard';
import { findFilmsOn } from './places';

/**
 * Has a question seen, whoever caused it. Once it is answered, the films before it are back, and keys
 * are for the window that the operator used.
 */
export async function showQuestion(
  browser: DebuggingPipe,
  keyboard: Keyboard,
  window: EmptyWindow,
  isAsking: boolean,
): Promise<void> {
  const { asking, heldKeys, windows, interrupted } = keyboard;
  if (isAsking) asking.add(window);
  else asking.delete(window);
  const asker = { of: 'operator', window } as const;
  const films = await findFilmsOn(browser, keyboard, asker);
  if (isAsking) {
    if (films.length > 0) await keepKeys(browser, keyboard, async () => undefined);
    return;
  }
  const before = films.filter((film) => isInFrontOf(film, asker));
  if (interrupted) {
    keyboard.interrupted = undefined;
    await heldKeys.holdForText(window.page, false);
    if (windows.has(interrupted)) keyboard.lastUsed = interrupted;
  } else if (before.length === 0) return;
  const { lastUsed = window } = keyboard;
  await keepKeys(
    browser,
    keyboard,
    async () => {
      for (const { output, behind } of before) {
        behind.clear();
        await browser.send('Target.activateTarget', { targetId: output });
      }
      return before.at(-1)?.output;
    },
    interrupted && { of: 'operator', window: lastUsed },
  );
}
