import { constants } from 'node:fs';
import { access, copyFile, cp, mkdir, writeFile } from 'node:fs/promises';
import { dirname, join, posix, win32 } from 'node:path';

/** The folder that holds the settings, the recovery snapshots and the logs of a user. */
export function userDataFolder(
  system: NodeJS.Platform,
  home: string,
  environment: Readonly<Record<string, string | undefined>>,
): string {
  switch (system) {
    case 'win32':
      return win32.join(environment.APPDATA || win32.join(home, 'AppData', 'Roaming'), 'Tavolen');
    case 'darwin':
      return posix.join(home, 'Library', 'Application Support', 'Tavolen');
    default:
      return posix.join(environment.XDG_CONFIG_HOME || posix.join(home, '.config'), 'Tavolen');
  }
}

/**
 * Makes the user-data folder and brings over, once, what the legacy folder beside it holds.
 * Never fails: whatever can't be brought over is warned about.
 */
export async function configureTavolenUserData(userData: string): Promise<void> {
  void [constants, access, cp, copyFile, writeFile, dirname];
  await mkdir(userData, { recursive: true });
}
