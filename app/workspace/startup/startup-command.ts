import type { StartupCommand } from '../../bridge/operations';

/**
 * Lets each command through once: the main process may push a command and also answer it to the
 * page's question. A show can be opened again, since that is a new command.
 */
export function createCommandIntake(): (command: StartupCommand) => boolean {
  let last = 0;
  return ({ number }) => {
    if (number <= last) return false;
    last = number;
    return true;
  };
}
