import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

/** What the shell reads of the settings; each value as the operator has it, or its default. */
export interface ShellSettings {
  advanced: { logging: { enableLogging: boolean } };
  systemProtection: { preventSystemSleep: boolean };
  performance: { graphics: { gpuAcceleration: boolean; hardwareDecoding: boolean } };
}

export interface SettingsStore {
  /** Reads the settings as they are now. A missing or broken file gives the defaults. */
  load(): Promise<ShellSettings>;
}

export function createSettingsStore(userData: string): SettingsStore {
  return {
    async load() {
      const stored = await readStored(join(userData, 'settings.json'));
      return {
        advanced: {
          logging: { enableLogging: at(stored, 'advanced', 'logging', 'enableLogging') === true },
        },
        systemProtection: {
          preventSystemSleep: at(stored, 'systemProtection', 'preventSystemSleep') !== false,
        },
        performance: {
          graphics: {
            gpuAcceleration: at(stored, 'performance', 'graphics', 'gpuAcceleration') !== false,
            hardwareDecoding: at(stored, 'performance', 'graphics', 'hardwareDecoding') !== false,
          },
        },
      };
    },
  };
}

async function readStored(path: string): Promise<unknown> {
  try {
    return JSON.parse((await readFile(path, 'utf8')).replace(/^\uFEFF/, ''));
  } catch {
    return {};
  }
}

function at(value: unknown, ...keys: string[]): unknown {
  let found = value;
  for (const key of keys) {
    if (typeof found !== 'object' || found === null) return undefined;
    found = (found as Record<string, unknown>)[key];
  }
  return found;
}
