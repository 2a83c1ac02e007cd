import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout } from 'node:timers/promises';
import { windowsProgram } from './windows-programs';

/** Some openers stay as long as what they have opened. */
const LONGEST_WAIT_MS = 3000;

/** Shows a folder, or an address of the system, in the desktop's own program for it. */
export async function openOutside(target: string): Promise<void> {
  const program = openerOf(process.platform);
  const opener = spawn(program, [target], { stdio: 'ignore', detached: true });
  const ended = once(opener, 'exit').catch(() => ['missing']);
  const [exitCode] = await Promise.race([ended, setTimeout(LONGEST_WAIT_MS, [0])]);
  opener.unref();
  // The Windows Explorer answers 1 whatever came of it.
  if (exitCode === 0 || (exitCode === 1 && process.platform === 'win32')) return;
  throw new Error(`This desktop's program ${program} could not open ${target}.`);
}

function openerOf(system: NodeJS.Platform): string {
  if (system === 'win32') return windowsProgram('explorer');
  return system === 'darwin' ? 'open' : 'xdg-open';
}
