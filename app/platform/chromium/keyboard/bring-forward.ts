import type { DebuggingPipe } from '../browser/debugging-pipe';
import type { Keyboard } from './keyboard';

/**
 * Has a window of ours come in front, also while another program has the keyboard. Some window managers
 * now and then refuse that to the browser, but not to the operator, for whom the window system is asked.
 */
export async function bringForward(
  browser: DebuggingPipe,
  { everybody, films, keyless }: Keyboard,
  targetId: string,
): Promise<void> {
  const seen = (await everybody?.look())?.all.find(({ page }) => page === targetId);
  if (!seen) await browser.send('Target.activateTarget', { targetId });
  else if (films.get(targetId)?.takesKeys === false) await keyless?.raise(seen.system.id);
  else await everybody?.activate(seen.system);
}
