import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';

/** Where the desktop keeps the operator's documents; the home folder when it doesn't say. */
export async function findDocumentsFolder(): Promise<string> {
  const home = homedir();
  try {
    if (process.platform === 'darwin') return path.join(home, 'Documents');
    if (process.platform === 'win32') return (await import('./known-folder')).documentsFolder();
    const settings = process.env.XDG_CONFIG_HOME || path.join(home, '.config');
    return documentsIn(await readFile(path.join(settings, 'user-dirs.dirs'), 'utf8'), home);
  } catch {
    return home;
  }
}

/** Reads the list of folders that Linux desktops share. */
function documentsIn(userFolders: string, home: string): string {
  const [, folder] = /^\s*XDG_DOCUMENTS_DIR="(.+)"/m.exec(userFolders) ?? [];
  return path.posix.resolve(home, folder?.replace(/^\$HOME\/?/, '') ?? '');
}
