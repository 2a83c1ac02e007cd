import { setPriority } from 'node:os';
import type { RunningProgram } from './running-program';

const LOW_PRIORITY = 10;

/** Lets all else that the machine does for the show go before the program. */
export function yieldToShow({ processId }: RunningProgram): void {
  if (processId === undefined) return;
  try {
    setPriority(processId, LOW_PRIORITY);
  } catch {
    // The program has ended already, or the system refuses.
  }
}
