/*
 * Tells whether a path can be reached; any failure counts as no.
 */
import { access } from 'node:fs/promises';

export function exists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  );
}
