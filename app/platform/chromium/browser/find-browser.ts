import { existsSync } from 'node:fs';
import { posix } from 'node:path';
import programs from '../../programs.json' with { type: 'json' };

/** The places where this system may have a browser that can draw the windows, the best first. */
export function browserPlaces(
  system: NodeJS.Platform,
  environment: Readonly<Record<string, string | undefined>>,
): string[] {
  if (system === 'darwin') return programs.browser.darwin;
  if (system === 'win32') {
    return programs.browser.win32.flatMap((place) => {
      const [, variable = '', rest = ''] = place.split('%');
      // Without its beginning, the place would be one on the current drive.
      const folder = environment[variable];
      return folder ? [folder + rest] : [];
    });
  }
  const folders = (environment.PATH ?? '').split(':').filter((folder) => folder !== '');
  return programs.browser.linux.flatMap((name) =>
    folders.map((folder) => posix.join(folder, name)),
  );
}

export function findBrowsers(): string[] {
  return browserPlaces(process.platform, process.env).filter((place) => existsSync(place));
}
