import { getCueRuntimeState, setCueRuntimeState } from '../show-model';
import type { Engine } from './engine';
import { restoreSingleGroupInspectorSelection } from './selected-group';

export interface StopAll {
  /** Asks while cues run, then fades and stops them all. False when the operator said no. */
  stopAll(how?: { skipConfirm?: true; immediate?: true }): Promise<boolean>;
}

export function createStopAll(engine: Engine): StopAll {
  const { services } = engine;

  return {
    async stopAll({ skipConfirm, immediate } = {}) {
      const { cueList, control, show, log } = services;
      const runningCount = engine.activeCues().length;
      if (!skipConfirm && runningCount > 0) {
        if (!(await cueList.confirm({ action: 'stopAll', runningCount }))) return false;
      }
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
    },
  };
}
