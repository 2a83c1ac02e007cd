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

  async function write(entry: Record<string, unknown>): Promise<void> {
    try {
      const reply = await bridge.writeWatchdogLog(entry);
      if (!reply.ok) throw reply.error;
    } catch (error) {
      failures += 1;
      if (failures <= MOST_WARNINGS) console.warn('[Tavolen Watchdog Log] write failed', error);
    }
  }

  return (event, details) => {
    const now = clock.now();
    sequence += 1;
    write({
      type: event,
      sequence,
      rendererAt: new Date(now).toISOString(),
      sessionStartedAt: new Date(startedAt).toISOString(),
      sessionRuntimeMs: Math.round(now - startedAt),
      ...details,
    });
  };
}
