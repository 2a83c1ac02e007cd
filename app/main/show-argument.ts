import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';

/**
 * The first argument that names an existing show file, as an absolute path. When there is none, the
 * first that would name one, so that the operator hears of a slip; else it is empty. Relative names
 * count from `folder`, where the operator typed them.
 */
export async function findMorvaneProjectArg(
  args: readonly string[],
  folder: string,
): Promise<string> {
  let missing = '';
  for (const argument of args) {
    const name = argument.replace(/^"(.*)"$/s, '$1').trim();
    if (!/\.(tavl|mvane)$/i.test(name)) continue;
    const path = resolve(folder, name);
    const found = await stat(path).catch(() => null);
    if (found?.isFile()) return path;
    if (!found) missing ||= path;
  }
  return missing;
}
