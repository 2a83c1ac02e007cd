import { getCueRuntimeState, setCueRuntimeState } from '../show-model';
import type { Engine } from './engine';
import { restoreSingleGroupInspectorSelection } from './selected-group';

export interface StopAll {
  /** Asks while cues run, then fades and stops them all. False when the operator said no. */
  stopAll(how?: { skipConfirm?: true; immediate?: true }): Promise<boolean>;
}

export function createStopAll(engine: Engine): StopAll {
  const { services } = engine;
  /**
   * Stop All also comes by MIDI and OSC while its question waits. One answer is for all, and so is
   * the stop: a second one would cut off what the first one fades.
   */
  let asked: Promise<boolean> | null = null;

  async function stop(immediate?: true): Promise<true> {
    const { control, show, log } = services;
    control.emit('app.stopAll', { runningCount: engine.activeCues().length });
    await engine.whileNothingStarts(async () => {
      const roots = engine.activeCues().filter(({ parent }) => !parent);
      // Whatever goes wrong with a fade, all of them are stopped.
      if (!immediate) await Promise.allSettled(roots.map((run) => engine.fadeOutBranch(run)));
      await engine.shutdown('stop-all');
    });
    for (const cue of show.lists.flatMap(({ cues }) => cues)) {
      if (getCueRuntimeState(cue) !== 'READY') setCueRuntimeState(cue, 'READY');
    }
    restoreSingleGroupInspectorSelection(services);
    log('Stopped all cues');
    return true;
  }

  return {
    async stopAll({ skipConfirm, immediate } = {}) {
      const runningCount = engine.activeCues().length;
      if (skipConfirm || runningCount === 0) return stop(immediate);
      asked ??= services.cueList
        .confirm({ action: 'stopAll', runningCount })
        .finally(() => {
          asked = null;
        })
        .then((isAgreed) => isAgreed && stop(immediate));
      return asked;
    },
  };
}
