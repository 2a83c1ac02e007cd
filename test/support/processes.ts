import { existsSync, readdirSync, readFileSync } from 'node:fs';

/** Stands in the environment of the application and of all that it starts; only this file reads it. */
const MARK = 'TAVOLEN_TEST_USER_DATA';

export function markedEnvironment(userData: string): NodeJS.ProcessEnv {
  return { ...process.env, [MARK]: userData };
}

/** All processes of the machine; none on a system without `/proc`. */
export function allProcesses(): { id: number; command: string }[] {
  if (!existsSync('/proc')) return [];
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map((name) => ({ id: Number(name), command: read(`/proc/${name}/cmdline`) }));
}

/**
 * The processes that work for the application with this user-data folder, also those that it has
 * left behind.
 */
export function processesOf(userData: string) {
  return allProcesses().filter(
    // The browser's pages overwrite their environment, but are told where the profile is.
    ({ id, command }) =>
      command.includes(`${userData}/`) ||
      read(`/proc/${id}/environ`).split('\0').includes(`${MARK}=${userData}`),
  );
}

/** Those of them that decode sound. */
export function decodersOf(userData: string) {
  return processesOf(userData).filter(({ command }) => command.includes('pipe:1'));
}

export function killProcessesOf(userData: string): void {
  for (const { id } of processesOf(userData)) {
    try {
      process.kill(id, 'SIGKILL');
    } catch {
      // It has just ended by itself.
    }
  }
}

/** Empty when the process has ended. */
function read(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
