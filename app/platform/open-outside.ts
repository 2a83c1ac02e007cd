import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout } from 'node:timers/promises';

/** Some openers stay as long as what they have opened. */
const LONGEST_WAIT_MS = 3000;

/** Shows a folder, or an address of the system, in the desktop's own program for it. */
export async function openOutside(target: string): Promise<void> {
  if (process.platform === 'win32') return (await import('./windows-shell')).openByShell(target);
  const program = process.platform === 'darwin' ? 'open' : 'xdg-open';
  const opener = spawn(program, [target], { stdio: 'ignore', detached: true });
  const ended = once(opener, 'exit').catch(() => ['missing']);
  const [exitCode] = await Promise.race([ended, setTimeout(LONGEST_WAIT_MS, [0])]);
  opener.unref();
  if (exitCode === 0) return;
  throw new Error(`This desktop's program ${program} could not open ${target}.`);
}
