import { statSync } from 'node:fs';
import { mkdir, readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import type { DeepReadonly } from '../../morvane-core/deep-readonly';
import { errorText } from '../../morvane-core/error-text';
import { parseJson } from '../../morvane-core/parse-json';
import { createQueue } from '../../morvane-core/queue';
import { DEFAULT_SETTINGS, defaultSettings } from '../../morvane-core/settings/defaults';
import type { SettingsDocument } from '../../morvane-core/settings/document';
import { mergeSettings } from '../../morvane-core/settings/merge';
import { migrate } from '../../morvane-core/settings/migrate';
import { restoreDefaults } from '../../morvane-core/settings/restore-defaults';
import { sanitize } from '../../morvane-core/settings/sanitize';
import { isRecord, recordOf } from '../../morvane-core/settings/stored-values';
import { errorCode } from '../files/error-code';
import { insist, replaceFile } from '../files/replace-file';

type Settings = DeepReadonly<SettingsDocument>;
type Stored = { ok: true; settings: Settings; path: string };

/** The only reader and writer of `settings.json`. Nothing here throws. */
export interface SettingsManager {
  /** The settings as the file holds them now; with an `error`, the defaults. */
  load(): Promise<Stored | { ok: false; error: string; settings: Settings; path: string }>;
  /** Lays `settings` over the stored ones: records key by key, lists whole. */
  save(settings: unknown): Promise<Stored | { ok: false; error: string }>;
  /** Sets devices, shortcuts and what new cues get back to how they came. */
  restoreDefaults(): ReturnType<SettingsManager['save']>;
}

export function createSettingsManager(userData: string): SettingsManager {
  const path = join(userData, 'settings.json');
  const unreadable = join(userData, 'settings.unreadable.json');
  const defaultProjectFolder = join(userData, 'Projects');
  const queue = createQueue();
  let last: { state: string; settings: Settings } | undefined;

  async function read(): Promise<Settings> {
    const state = stateOf(path);
    if (state !== undefined && state === last?.state) return last.settings;
    const text = state === undefined ? undefined : await readFile(path, 'utf8');
    const stored = text === undefined ? {} : parseJson(text);
    if (!isRecord(stored)) throw new Error('The file holds no settings.');
    const settings = sanitize(migrate(stored), defaultProjectFolder);
    if (text !== fileText(settings)) {
      const written = write(settings);
      // Settings that can be read count, even when their tidied form can't be written.
      await (text === undefined ? written : written.catch(() => {}));
    }
    if (state !== undefined) last = { state, settings };
    return settings;
  }

  async function load(): ReturnType<SettingsManager['load']> {
    try {
      return { ok: true, settings: await read(), path };
    } catch (error) {
      const settings = sanitize({}, defaultProjectFolder);
      return { ok: false, error: errorText(error), settings, path };
    }
  }

  async function write(settings: Settings): Promise<void> {
    await mkdir(userData, { recursive: true });
    await replaceFile(path, fileText(settings));
  }

  /** Keeps the old file, from which somebody may still rescue something. */
  async function replaceUnreadable(settings: Settings): Promise<void> {
    if (stateOf(path) === undefined) return write(settings);
    await insist(() => rename(path, unreadable));
    try {
      await write(settings);
    } catch (error) {
      await insist(() => rename(unreadable, path));
      throw error;
    }
  }

  async function store(change: (stored: Settings) => unknown, isWhole: boolean) {
    const stored = await load();
    if (!stored.ok && !isWhole) {
      const error = `The stored settings can't be read, and these would replace only a part of them: ${stored.error}`;
      return { ok: false as const, error };
    }
    try {
      const settings = sanitize(change(stored.settings), defaultProjectFolder);
      if (!stored.ok) await replaceUnreadable(settings);
      else if (fileText(settings) !== fileText(stored.settings)) await write(settings);
      return { ok: true as const, settings, path };
    } catch (error) {
      return { ok: false as const, error: errorText(error) };
    }
  }

  return {
    load: () => queue(load),
    save: (settings) =>
      queue(() => store((stored) => mergeSettings(stored, settings), hasAllSections(settings))),
    restoreDefaults: () =>
      queue(() =>
        store((stored) => restoreDefaults(stored, defaultSettings(defaultProjectFolder)), true),
      ),
  };
}

function fileText(settings: Settings): string {
  return JSON.stringify(settings, null, 2);
}

/**
 * A text that differs whenever the file was written; nothing while there is none. Each log line
 * asks for it, and to ask without blocking would take 25 times as long.
 */
function stateOf(path: string): string | undefined {
  try {
    const { size, mtimeNs, ino } = statSync(path, { bigint: true });
    return `${size} ${mtimeNs} ${ino}`;
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return undefined;
    throw error;
  }
}

function hasAllSections(settings: unknown): boolean {
  const { startup: _, ...sections } = DEFAULT_SETTINGS;
  return Object.keys(sections).every((section) => isRecord(recordOf(settings)[section]));
}
