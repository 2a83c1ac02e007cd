import { existsSync } from 'node:fs';
import path from 'node:path';

/**
 * The program to run: one that came with the application, else the one that the system finds by
 * its name.
 */
export function findMediaProgram(
  name: 'ffmpeg' | 'ffprobe',
  appFolder: string,
  system: NodeJS.Platform = process.platform,
): string {
  const file = system === 'win32' ? `${name}.exe` : name;
  const places = [path.join(appFolder, 'resources/tools'), path.join(appFolder, 'tools')];
  return places.map((place) => path.join(place, file)).find((place) => existsSync(place)) ?? file;
}
