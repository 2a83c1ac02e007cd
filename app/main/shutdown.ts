/** The steps that release what the process holds, in their order, with what is said when one fails. */
const steps = [
  ['stopNativeAudioCatalogNotifications', '[shutdown] audio catalog cleanup failed'],
  ['disableSleepProtection', '[shutdown] sleep blocker cleanup failed'],
  ['closeAllMidiInputs', '[shutdown] MIDI input cleanup failed'],
  ['closeAllMidiOutputs', '[shutdown] MIDI output cleanup failed'],
  ['closeVideoTestPatternWindows', '[shutdown] video test-pattern cleanup failed'],
  ['closeVideoOutputWindows', '[shutdown] video output cleanup failed'],
  ['releaseNativePlaybackProject', '[shutdown] native playback project cleanup failed'],
  ['closeNativePlayback', '[shutdown] native playback close failed'],
] as const;

/** How to release the devices and windows that the process holds. */
export type Held = Record<(typeof steps)[number][0], () => unknown>;

/**
 * Makes the release of `held`: in the order of the steps, each after the one before it has ended,
 * however that went. It runs once; later calls wait for that run.
 */
export function createResourceRelease(held: Held): (reason: string) => Promise<void> {
  let released: Promise<void> | null = null;

  async function release(reason: string): Promise<void> {
    console.log(`[shutdown] releasing Tavolen resources: ${reason}`);
    for (const [step, warning] of steps) {
      try {
        await held[step]();
      } catch (error) {
        console.warn(warning, error);
      }
    }
  }

  return (reason) => {
    released ??= release(reason);
    return released;
  };
}

/** Calls `quit` with the first signal that asks the process to end; later ones do nothing. */
export function onProcessSignal(quit: (signal: 'SIGINT' | 'SIGTERM' | 'SIGHUP') => void): void {
  let requested = false;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      if (requested) return;
      requested = true;
      quit(signal);
    });
  }
}
