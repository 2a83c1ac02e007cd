import { existsSync } from 'node:fs';
import path from 'node:path';

/**
 * The program to run, by its whole path: one that came with the application, else the first in the
 * absolute folders of the system's path. A name alone could mean a program that lies beside a
 * stranger's show. Where there is none, it answers the place where one would be found first.
 */
export function findMediaProgram(
  name: 'ffmpeg' | 'ffprobe',
  appFolder: string,
  system: NodeJS.Platform = process.platform,
  searched = process.env.PATH ?? '',
): string {
  const { join, isAbsolute, delimiter } = system === 'win32' ? path.win32 : path.posix;
  const folders = searched
    .split(delimiter)
    // Windows lets folders stand in quotes.
    .map((folder) => (system === 'win32' ? folder.replaceAll('"', '') : folder))
    .filter((folder) => isAbsolute(folder));
  const file = system === 'win32' ? `${name}.exe` : name;
  const own = [join(appFolder, 'resources/tools', file), join(appFolder, 'tools', file)] as const;
  const places = [...own, ...folders.map((folder) => join(folder, file))];
  return places.find((place) => existsSync(place)) ?? own[0];
}
