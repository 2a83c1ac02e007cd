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

/** Makes the browser's folder ready for its first start. Later it keeps the preferences itself. */
export function prepareProfile(folder: string): void {
  const file = path.join(folder, 'Default', 'Preferences');
  if (existsSync(file)) return;
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(preferences));
}
