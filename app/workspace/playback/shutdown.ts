import { errorText } from '../../morvane-core/error-text';
import { setCueRuntimeState } from '../show-model';
import type { ShutdownOptions } from '.';
import type { Engine } from './engine';

export interface Shutdown {
  /**
   * Stops everything at once and resolves when it is silent. Until then no cue starts. Whoever
   * calls while it runs gets the same.
   */
  shutdown(reason: string, how?: ShutdownOptions): Promise<void>;
  /** Refuses every start until `work` is done. */
  whileNothingStarts(work: () => Promise<void>): Promise<void>;
  isStoppingAll(): boolean;
}

/** A voice or picture that hasn't ended by then won't. */
const LONGEST_END_MS = 5000;
const SETTLE_MS = 120;
const SHORTEST_SETTLE_MS = 25;

export function createShutdown(engine: Engine): Shutdown {
  const { services } = engine;
  let running: Promise<void> | null = null;
  let holds = 0;

  async function whileNothingStarts(work: () => Promise<void>): Promise<void> {
    holds += 1;
    try {
      await work();
    } finally {
      holds -= 1;
    }
  }

  async function stopEverything(reason: string, how: ShutdownOptions): Promise<void> {
    const { control, transport, mixer, video, watchdogLog } = services;
    const runs = [...engine.activeCues()];
    const hadRunning = runs.length > 0;
    watchdogLog('playback-shutdown-authority-start', { reason, runningCount: runs.length });
    control.emit('playback.shutdownAuthority.start', { reason, runningCount: runs.length });

    // The cues stay in sight until they are silent.
    const silent = Promise.all(runs.map((run) => engine.silence(run)));
    for (const { cue } of runs) setCueRuntimeState(cue, 'STOPPING', 'Stopping cue');
    await Promise.race([silent, wait(LONGEST_END_MS)]);
    for (const run of runs.reverse()) {
      await attempt('cue', () => engine.leave(run, { reason }));
    }

    await attempt('video', () => {
      if (how.closeVideo !== false) video.closeVideoOutputScreen();
    });
    await wait(Math.max(SHORTEST_SETTLE_MS, how.settleMs ?? SETTLE_MS));
    await attempt('sound', async () => {
      await transport.closeStream();
      transport.invalidateAudioRuntimeReady(`shutdown:${reason}`);
      mixer.resetMasterVuAndMixerMeters();
      if (how.skipPreparationReschedule) return;
      transport.scheduleNativeAudioPreparationCandidates('stop-all-cleanup', { immediate: true });
    });
    watchdogLog('playback-shutdown-authority-complete', { reason, hadRunning });
    control.emit('playback.shutdownAuthority.complete', { reason, hadRunning });
  }

  /** Whatever fails, the rest is stopped as well. */
  async function attempt(what: string, work: () => void | Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      services.watchdogLog('playback-shutdown-step-failed', { what, error: errorText(error) });
    }
  }

  function wait(ms: number): Promise<void> {
    return new Promise((done) => services.clock.after(ms, done));
  }

  return {
    whileNothingStarts,
    isStoppingAll: () => holds > 0,
    shutdown(reason, how = {}) {
      running ??= whileNothingStarts(() => stopEverything(reason, how)).finally(() => {
        running = null;
      });
      return running;
    },
  };
}
