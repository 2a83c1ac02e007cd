import { spawn } from 'node:child_process';
import { errorText } from '../../morvane-core/error-text';
import { loadLinuxStart } from './linux-start';
import type { RunningProgram, StartProgram } from './running-program';

let start: StartProgram = startByNode;

let loading: Promise<void> | null = null;

/** To be awaited before programs are started, or Node starts them. Never fails. */
export function loadFastStart(): Promise<void> {
  loading ??= process.platform === 'linux' ? useLinuxStart() : Promise.resolve();
  return loading;
}

export const startProgram: StartProgram = (program, args) => start(program, args);

export function startByNode(program: string, args: readonly string[]): RunningProgram {
  const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
  return {
    processId: child.pid,
    stdout: child.stdout,
    stderr: child.stderr,
    ended: new Promise((resolve, reject) => {
      child.once('error', reject);
      child.once('close', (code) => resolve(unlessCrashed(code)));
    }),
    kill: () => void child.kill('SIGKILL'),
  };
}

/**
 * Windows gives a program that has crashed the number of its fault as an exit code. Others are as
 * large: those that a program means to be negative.
 */
export function unlessCrashed(code: number | null): number | null {
  const hasCrashed = code !== null && code >= 0xc000_0000 && code <= 0xc000_ffff;
  return hasCrashed ? null : code;
}

async function useLinuxStart(): Promise<void> {
  try {
    start = await loadLinuxStart();
  } catch (error) {
    console.log(`[media] Programs are started by Node: ${errorText(error)}`);
  }
}
