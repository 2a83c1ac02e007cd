import type { Needs } from './services';

/** Notes what happened in the diagnostic log on disk. Returns at once and never throws. */
export type WatchdogLog = (event: string, details?: Record<string, unknown>) => void;

export function createWatchdogLog(_services: Needs<'bridge' | 'clock'>): WatchdogLog {
  return () => {}; // Not built yet.
}
