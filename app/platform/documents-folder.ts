import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { powershell } from './powershell';

/** Where the desktop keeps the operator's documents; the home folder when it doesn't say. */
export async function findDocumentsFolder(): Promise<string> {
  const home = homedir();
  try {
    if (process.platform === 'darwin') return path.join(home, 'Documents');
    if (process.platform === 'win32') {
      const { program, args } = powershell(ASK_WINDOWS);
      const { stdout } = await promisify(execFile)(program, args, { windowsHide: true });
      return Buffer.from(stdout, 'base64').toString() || home;
    }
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

/**
 * Answers in Base64, since the alphabet in which programs print on Windows differs from one machine
 * to the next.
 */
const ASK_WINDOWS = `
$folder = [Environment]::GetFolderPath('MyDocuments')
[Console]::Out.Write([Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($folder)))
`;
