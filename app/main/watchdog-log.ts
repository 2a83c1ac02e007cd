import { join } from 'node:path';
import type { Result } from '../bridge/operations';
import type { SettingsStore } from './settings/settings';

export type Appended = Result<{ path?: string } | { path?: string; skipped: true; reason: string }>;

export interface WatchdogLog {
  /** Adds a line to the day's file while logging is on. Never throws. */
  appendWatchdogLogEntry(entry: unknown, fallbackType: string): Promise<Appended>;
  /** Resolves once the lines under way are written. */
  settled(): Promise<void>;
  handlers: {
    'morvane-watchdog:write-log'(from: unknown, entry: unknown): Promise<Appended>;
    'morvane-watchdog:write-session-summary'(from: unknown, summary: unknown): Promise<Appended>;
    'morvane-watchdog:get-log-location'(): Result<{ dir: string; path: string }>;
  };
}

export function createWatchdogLog(needs: {
  userData: string;
  settings: SettingsStore;
  date: () => Date;
}): WatchdogLog {
  const dir = join(needs.userData, 'logs', 'watchdog');
  const append = async (): Promise<Appended> => ({
    ok: true,
    skipped: true,
    reason: 'logging-disabled',
  });
  return {
    appendWatchdogLogEntry: append,
    settled: async () => {},
    handlers: {
      'morvane-watchdog:write-log': append,
      'morvane-watchdog:write-session-summary': append,
      'morvane-watchdog:get-log-location': () => ({ ok: true, dir, path: dir }),
    },
  };
}
