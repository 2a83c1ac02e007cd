import { dirname, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { lookAt, lookAtFile, type Seen } from './look-at';

const LONGEST_WAIT_MS = 1000;
/** With more of them nobody else could look at files: that takes a place for each until it answers. */
const MOST_SILENT = 64;

/** The looks at folders that have no answer yet. */
const underWay = new Map<string, ReturnType<typeof lookAtFile>>();

/**
 * What stands at each of many paths. Their folders are looked at first: where a drive doesn't answer,
 * nobody can tell, and looks at each of its files would only pile up.
 */
export async function lookAtMany(files: readonly string[]): Promise<Seen[]> {
  const folderOf = (file: string) => dirname(resolve(file));
  const folders = new Map<string, 'there' | 'missing' | 'unknown'>();
  const look = async (folder: string) => folders.set(folder, await lookAtFolder(folder));
  await Promise.all([...new Set(files.map(folderOf))].map(look));

  const reached = files.filter((file) => folders.get(folderOf(file)) === 'there');
  const seen = new Map((await lookAt(reached)).map((found, at) => [reached[at], found]));
  return files.map((file) => {
    const folder = folders.get(folderOf(file));
    return folder === 'missing' ? 'missing' : (seen.get(file) ?? 'unknown');
  });
}

async function lookAtFolder(folder: string): Promise<'there' | 'missing' | 'unknown'> {
  let look = underWay.get(folder);
  if (!look) {
    if (underWay.size >= MOST_SILENT) return 'unknown';
    look = lookAtFile(folder).finally(() => underWay.delete(folder));
    underWay.set(folder, look);
  }
  const found = await Promise.race([look, wait(LONGEST_WAIT_MS, null, { ref: false })]);
  if (!found) return 'unknown';
  if ('size' in found) return 'there';
  return found.isMissing ? 'missing' : 'unknown';
}
