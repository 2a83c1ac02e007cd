import { cp, mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join, posix, win32 } from 'node:path';
import { errorText } from '../morvane-core/error-text';
import { errorCode } from './files/error-code';
import { exists } from './files/exists';

const MIGRATED_ITEMS = ['settings.json', 'startup-state.json', 'Recovery'];
const MARKER = '.tavolen-migrated-from-morvane';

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

/** Throws when nothing can be kept in the folder: the browser would wait for it in vain. */
export async function insistOnWritable(userData: string): Promise<void> {
  const probe = join(userData, '.writable');
  try {
    await mkdir(userData, { recursive: true });
    await writeFile(probe, '');
    await rm(probe);
  } catch (error) {
    // On a full disk a show can still run.
    if (errorCode(error) === 'ENOSPC') return;
    throw new Error(
      `Tavolen keeps its settings in a folder that can't be written: ${userData}. Allow it, and start Tavolen again. (${errorText(error)})`,
    );
  }
}

/**
 * Makes the user-data folder and brings over, once, what the legacy folder beside it holds.
 * Never fails: whatever can't be brought over is warned about, and tried again at the next start.
 */
export async function configureTavolenUserData(userData: string): Promise<void> {
  try {
    await mkdir(userData, { recursive: true });
    const legacy = join(dirname(userData), 'Morvane');
    const marker = join(userData, MARKER);
    if ((await exists(marker)) || !(await exists(legacy))) return;

    let complete = true;
    for (const item of MIGRATED_ITEMS) {
      try {
        await bringOver(join(legacy, item), join(userData, item));
      } catch (error) {
        complete = false;
        console.warn('[Tavolen] legacy profile item migration skipped', item, errorText(error));
      }
    }
    if (complete) await writeFile(marker, new Date().toISOString()).catch(() => {});
  } catch (error) {
    console.warn('[Tavolen] user-data migration unavailable', errorText(error));
  }
}

/** Never leaves half a copy in place, since what is there is not copied again. */
async function bringOver(source: string, target: string): Promise<void> {
  if (!(await exists(source)) || (await exists(target))) return;
  const half = `${target}.half`;
  await rm(half, { recursive: true, force: true });
  // The newest snapshot is offered first, so they keep their dates.
  await cp(source, half, { recursive: true, dereference: true, preserveTimestamps: true });
  await rename(half, target);
}
