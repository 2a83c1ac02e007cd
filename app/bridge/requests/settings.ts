import type { PageKind } from '../operations';
import { type AnyRecord, type Failure, type Result, request } from '../request';

/** The settings document; `app/morvane-core/settings` knows its sections. */
export type StoredSettings = Result<{ settings: AnyRecord; path: string }>;

/** What can't be read is answered with its reason and the defaults. */
export type LoadedSettings = StoredSettings | (Failure & { settings: AnyRecord; path: string });

/**
 * Every window hears of what was stored, also the one that sent it, and in the order of storing. Of
 * the switch of the diagnostic log the workspace alone hears, since it writes there.
 */
export interface SettingsUpdate {
  settings: AnyRecord;
  source: 'settings-save' | 'advanced-restore-defaults' | 'advanced-set-logging';
  savedBy: PageKind;
}

const loaded = request<LoadedSettings>();
const stored = request<StoredSettings>();

export const languageRequests = {
  broadcastLocale: request<Result<{ locale: string }>>()('i18n:set-locale', (locale?: string) => [
    locale || 'en',
  ]),
};

export const settingsRequests = {
  loadSettings: loaded('settings-load', () => []),
  saveSettings: stored('settings-save', (settings: AnyRecord) => [settings]),
  restoreDefaultSettings: stored('advanced-restore-defaults', () => []),
};
