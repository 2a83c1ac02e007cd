import type { Needs, WatchdogLog } from './services';

/** When the log can't be written, the console says so a few times, and not with every entry. */
const MOST_WARNINGS = 3;

export function createWatchdogLog(
  services: Needs<'bridge' | 'clock' | 'settings' | 'playback' | 'show' | 'mixer'>,
): WatchdogLog {
  const { bridge, clock } = services;
  const startedAt = clock.now();
  const sessionStartedAt = clock.date().toISOString();
  let sequence = 0;
  let failures = 0;

  const summary = () => ({
    activeCueCount: services.playback.activeCues().length,
    cueCount: services.show.visible.cues.length,
    lastSnapshot: services.mixer.getLastPlaybackSnapshot(),
    logFailureCount: failures,
  });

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
    // The main process would leave it out.
    if (!services.settings.document.advanced.logging.enableLogging) return;
    sequence += 1;
    write({
      type: event,
      sequence,
      rendererAt: clock.date().toISOString(),
      sessionStartedAt,
      sessionRuntimeMs: Math.round(clock.now() - startedAt),
      ...details,
      ...(event === 'session-summary' && summary()),
    });
  };
}
