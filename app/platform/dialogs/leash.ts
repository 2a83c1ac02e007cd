import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** Has Linux end a program when the one that has started it is gone. */
const LEASH = ['setpriv', '--pdeathsig', 'TERM'] as const;
/** The exit code of the leash when the program isn't there. */
const NOTHING_THERE = 127;

export interface Leash {
  /** What stands before the program and its arguments; nothing on systems that have no leash. */
  readonly words: readonly string[];
  /** Whether this exit code says that the program isn't there. */
  isMissing(exitCode: number): boolean;
}

let found: Promise<Leash> | null = null;

/**
 * A dialog ends with this process, also when that is killed: in one that is left behind, the operator
 * would save a show that nobody writes.
 */
export function findLeash(): Promise<Leash> {
  found ??= tryLeash();
  return found;
}

async function tryLeash(): Promise<Leash> {
  const none = { words: [], isMissing: () => false };
  if (process.platform !== 'linux') return none;
  const [program, ...options] = LEASH;
  return promisify(execFile)(program, [...options, 'true']).then(
    () => ({ words: LEASH, isMissing: (exitCode) => exitCode === NOTHING_THERE }),
    // The leash itself is missing, or too old for the option.
    () => none,
  );
}
