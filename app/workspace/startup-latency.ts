import type { AudioEngine } from '../bridge/requests/audio-authority';
import type { ActiveCue } from './playback';
import type { Needs } from './services';

/** Tells the diagnostics how long a cue took to be heard. Nothing waits for it. */
export function reportPlaybackStartupLatency(
  { bridge, clock, watchdogLog }: Needs<'bridge' | 'clock' | 'watchdogLog'>,
  { id, cue }: ActiveCue,
  engine: AudioEngine,
  startedAt: number,
): void {
  const measurement = {
    latencyMs: clock.now() - startedAt,
    engine,
    cueId: String(id),
    cueName: cue.name,
    measuredAt: clock.date().toISOString(),
  };
  bridge.reportPlaybackStartupLatency(measurement);
  watchdogLog('playback-startup-latency', measurement);
}
