import { errorText } from '../../morvane-core/error-text';
import { setCueRuntimeState } from '../show-model';
import type { ShutdownOptions } from '.';
import type { Engine } from './engine';
import type { Run } from './run/run';

export interface Shutdown {
  /**
   * Stops everything at once and resolves when it is silent. Until then no cue starts. Whoever
   * calls while it runs gets the same.
   */
  shutdown(reason: string, how?: ShutdownOptions): Promise<void>;
  isShuttingDown(): boolean;
  /**
   * Ends these runs at once, then closes the video outputs and the sound stream, unless another cue
   * plays by then. Resolves when all that is done.
   */
  endRuns(runs: readonly Run[], reason: string, how?: ShutdownOptions): Promise<void>;
}

/** A voice or picture that hasn't ended by then won't. */
const LONGEST_END_MS = 5000;
/** Devices get so long to settle. */
const SETTLE_MS = 120;

export function createShutdown(engine: Engine): Shutdown {
  const { services } = engine;
  let running: Promise<void> | null = null;
  let isShuttingDown = false;

  async function endAll(reason: string, how: ShutdownOptions): Promise<void> {
    isShuttingDown = true;
    try {
      await endRuns([...engine.activeCues()], reason, how);
    } finally {
      isShuttingDown = false;
      running = null;
      engine.changed();
    }
  }

  async function endRuns(
    runs: readonly Run[],
    reason: string,
    how: ShutdownOptions = {},
  ): Promise<void> {
    const { control, watchdogLog } = services;
    const hadRunning = runs.length > 0;
    watchdogLog('playback-shutdown-authority-start', { reason, runningCount: runs.length });
    control.emit('playback.shutdownAuthority.start', { reason, runningCount: runs.length });

    // The cues stay in sight until they are silent.
    const silent = Promise.all(runs.map((run) => engine.silence(run)));
    for (const { cue } of runs) setCueRuntimeState(cue, 'STOPPING', 'Stopping cue');
    await Promise.race([silent, wait(LONGEST_END_MS)]);
    for (const run of runs.toReversed()) {
      await attempt('cue', () => engine.leave(run, { reason }));
      engine.endReach(run, true);
    }
    await closeOutputs(reason, how);
    watchdogLog('playback-shutdown-authority-complete', { reason, hadRunning });
    control.emit('playback.shutdownAuthority.complete', { reason, hadRunning });
  }

  /** Cues that were started meanwhile keep what they play through. */
  async function closeOutputs(reason: string, how: ShutdownOptions): Promise<void> {
    const { transport, mixer, video } = services;
    const isQuiet = () => engine.activeCues().length === 0;
    await attempt('video', () => {
      if (isQuiet() && how.closeVideo !== false) video.closeVideoOutputScreen();
    });
    await wait(SETTLE_MS);
    await attempt('sound', async () => {
      if (!isQuiet()) return;
      await transport.closeStream();
      transport.invalidateAudioRuntimeReady(`shutdown:${reason}`);
      mixer.resetMasterVuAndMixerMeters();
      if (how.skipPreparationReschedule) return;
      transport.scheduleNativeAudioPreparationCandidates('stop-all-cleanup', { immediate: true });
    });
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
    endRuns,
    isShuttingDown: () => isShuttingDown,
    shutdown(reason, how = {}) {
      running ??= endAll(reason, how);
      return running;
    },
  };
}
