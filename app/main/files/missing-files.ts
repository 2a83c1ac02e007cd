import { dirname, resolve } from 'node:path';
import { lookAt, type Seen } from './look-at';

/**
 * Which of these files aren't there. Their folders are looked at first: where a drive doesn't answer,
 * nobody can tell, and looks at each of its files would only pile up.
 */
export async function findMissingFiles(files: readonly string[]): Promise<string[]> {
  const folderOf = (file: string) => dirname(resolve(file));
  const folders = await lookAtAll([...new Set(files.map(folderOf))]);
  const isReached = (file: string) => typeof folders.get(folderOf(file)) === 'object';
  const found = await lookAtAll(files.filter(isReached));
  return files.filter((file) => {
    const seen = found.get(file) ?? folders.get(folderOf(file));
    return seen === 'missing' || (typeof seen === 'object' && !seen.isFile);
  });
}

async function lookAtAll(paths: readonly string[]): Promise<Map<string, Seen | undefined>> {
  const seen = await lookAt(paths);
  return new Map(paths.map((path, i) => [path, seen[i]]));
}
