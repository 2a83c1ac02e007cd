import type { Needs } from './services';

/**
 * Notes an event, named in lower-case words with hyphens, in the diagnostic log on disk. Returns
 * at once and never throws.
 */
export type WatchdogLog = (event: string, details?: Record<string, unknown>) => void;

/** A log that can't be written is mentioned, not repeated with every entry. */
const MOST_WARNINGS = 3;

export function createWatchdogLog({ bridge, clock }: Needs<'bridge' | 'clock'>): WatchdogLog {
  const startedAt = clock.now();
  let sequence = 0;
  let failures = 0;

  function failed(error: unknown): void {
    failures += 1;
    if (failures <= MOST_WARNINGS) console.warn('[Tavolen Watchdog Log] write failed', error);
  }

  return (event, details) => {
    const now = clock.now();
    sequence += 1;
    bridge
      .writeWatchdogLog({
        type: event,
        sequence,
        rendererAt: new Date(now).toISOString(),
        sessionStartedAt: new Date(startedAt).toISOString(),
        sessionRuntimeMs: Math.round(now - startedAt),
        ...details,
      })
      .then((reply) => {
        if (!reply.ok) failed(reply.error);
      }, failed);
  };
}
