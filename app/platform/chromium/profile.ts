import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/** What the browser would otherwise do on its own, such as to translate or to keep passwords. */
const preferences = {
  // macOS alone: a video output would have tabs above its film.
  browser: { show_fullscreen_toolbar: false },
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

/**
 * The folder in which this browser can keep its profile: mostly the one that is asked for. Ubuntu's
 * Chromium is a "snap", which sees no hidden folder of the user but has one of its own.
 */
export function profileFor(program: string, folder: string, home: string): string {
  const [, snap] = /^\/snap\/bin\/([^/]+)$/.exec(program) ?? [];
  return snap ? path.posix.join(home, 'snap', snap, 'common', 'Tavolen') : folder;
}

/** Makes the browser's folder ready for its first start. Later it keeps the preferences itself. */
export function prepareProfile(folder: string): void {
  const file = path.join(folder, 'Default', 'Preferences');
  if (existsSync(file)) return;
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(preferences));
}
