import { type ChildProcess, spawn } from 'node:child_process';

/**
 * Starts one of the main process's own programs in another process, with which it talks by messages.
 * What a drive holds up there doesn't keep this process from ending.
 */
export function startNodeProgram(file: string, environment: NodeJS.ProcessEnv = {}): ChildProcess {
  return spawn(process.execPath, [...process.execArgv, file], {
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    env: { ...process.env, ...environment },
    windowsHide: true,
  });
}
