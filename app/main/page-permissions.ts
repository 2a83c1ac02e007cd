import { posix, win32 } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { PagePermission } from '../platform/chromium';

const ALLOWED_PERMISSIONS: readonly PagePermission[] = [
  'media',
  'microphone',
  'camera',
  'speaker-selection',
  'audioCapture',
  'display-capture',
  'midi',
];

/** What the page at this address may use: nothing, unless it is one of the application's own. */
export function permissionsOf(
  address: string,
  appFolder: string,
  system: NodeJS.Platform,
): readonly PagePermission[] {
  return isTrustedMorvanePermissionPage(address, appFolder, system) ? ALLOWED_PERMISSIONS : [];
}

/** Whether the address is that of a file on this machine in the application's own folder. */
function isTrustedMorvanePermissionPage(
  address: string,
  appFolder: string,
  system: NodeJS.Platform,
): boolean {
  const windows = system === 'win32';
  const { resolve, sep } = windows ? win32 : posix;
  const spelled = (path: string) => (windows ? resolve(path).toLowerCase() : resolve(path));
  try {
    const url = new URL(address);
    if (url.protocol !== 'file:' || url.host !== '') return false;
    const page = spelled(fileURLToPath(url, { windows }));
    const folder = spelled(appFolder);
    return page === folder || page.startsWith(folder.endsWith(sep) ? folder : folder + sep);
  } catch {
    return false;
  }
}
