import { setTimeout as wait } from 'node:timers/promises';
import { fileProcessReady, inFileProcess } from './file-process';
import type { FileLook, Found } from './file-work';
import { silentFolder } from './refusals';

/** What stands at a path. `unknown`: its drive didn't answer in time, or doesn't let us look. */
export type Seen = 'missing' | 'unknown' | Found;

const LONGEST_LOOK_MS = 1000;
const NO_ANSWER: FileLook = { error: 'Its drive does not answer.', isMissing: false };
const NOBODY_LOOKS: FileLook = { error: 'Nobody could look at it.', isMissing: false };

/** Looks at one path, for as long as a disk may take that sleeps. */
export async function lookAtFile(path: string): Promise<FileLook> {
  const outcome = await inFileProcess('look', path);
  if (outcome.kind === 'done') return outcome.result;
  return outcome.kind === 'silent' ? NO_ANSWER : NOBODY_LOOKS;
}

/** Whether something stands there already. Throws when nobody can tell. */
export async function isTaken(path: string): Promise<boolean> {
  const look = await lookAtFile(path);
  if (look === NO_ANSWER || look === NOBODY_LOOKS) throw silentFolder(path);
  return !('error' in look);
}

/** Whether two paths lead to one file: in other letters, by a link, or by another drive letter. */
export function isSameFile(a?: Seen, b?: Seen): boolean {
  return (
    typeof a === 'object' && typeof b === 'object' && !!a.identity && a.identity === b.identity
  );
}

/** Looks at all paths at once, for a second at most. */
export async function lookAt(paths: readonly string[]): Promise<Seen[]> {
  if (paths.length === 0) return [];
  const looks = paths.map(lookAtFile);
  const late = fileProcessReady().then(() => wait(LONGEST_LOOK_MS, NO_ANSWER, { ref: false }));
  const seen = await Promise.all(looks.map((look) => Promise.race([look, late])));
  return seen.map((look) => {
    if ('size' in look) return look;
    return look.isMissing ? 'missing' : 'unknown';
  });
}
