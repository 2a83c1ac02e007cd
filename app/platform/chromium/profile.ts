import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/** What the browser would otherwise offer on its own: to translate, to keep passwords, to fill in. */
const preferences = {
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
