import type { DebuggingPipe } from '../browser/debugging-pipe';
import { findWindow, type Keyboard } from './keyboard';

/**
 * Has a window of ours come in front, also while another program has the keyboard. Some window managers
 * now and then refuse that to the browser, but not to the operator, for whom the window system is asked.
 */
export async function bringForward(
  browser: DebuggingPipe,
  keyboard: Keyboard,
  targetId: string,
): Promise<void> {
  const { everybody, films, keyless } = keyboard;
  const window = await findWindow(keyboard, targetId);
  if (!window) await browser.send('Target.activateTarget', { targetId });
  else if (films.get(targetId)?.takesKeys === false) await keyless?.raise(window.id);
  else await everybody?.activate(window);
}
