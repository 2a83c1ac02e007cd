import { spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { errorText } from '../../morvane-core/error-text';
import { loadLinuxStart } from './linux-start';

/** A program that runs beside the application, and what it writes. */
export interface RunningProgram {
  /** Missing when it couldn't be started. */
  readonly processId: number | undefined;
  readonly stdout: Readable;
  readonly stderr: Readable;
  /**
   * Its exit code, once all that it wrote was read; null when it was killed. Rejects when it can't be
   * started.
   */
  readonly ended: Promise<number | null>;
  kill(): void;
}

export type StartProgram = (program: string, args: readonly string[]) => RunningProgram;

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
      child.once('close', resolve);
    }),
    kill: () => void child.kill('SIGKILL'),
  };
}

async function useLinuxStart(): Promise<void> {
  try {
    start = await loadLinuxStart();
  } catch (error) {
    console.log(`[media] Programs are started by Node: ${errorText(error)}`);
  }
}
