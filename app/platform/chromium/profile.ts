import { existsSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';

/** What the browser would otherwise offer on its own: to translate, to keep passwords, to fill in. */
const preferences = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

/** Makes the browser's folder ready for its first start. Later it keeps the preferences itself. */
export async function prepareProfile(folder: string): Promise<void> {
  const file = path.join(folder, 'Default', 'Preferences');
  if (existsSync(file)) return;
  await mkdir(path.dirname(file), { recursive: true });
  await writeFile(file, JSON.stringify(preferences));
}
