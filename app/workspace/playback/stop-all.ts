import { oncePerFrame } from '../../page/once-per-frame';
import { getCueRuntimeState, setCueRuntimeState } from '../show-model';
import type { Engine } from './engine';
import { restoreSingleGroupInspectorSelection } from './selected-group';

export interface StopAll {
  /**
   * Asks while cues run, then stops all that run by then: those with a stop fade together, after the
   * longest one, the others at once. What GO starts meanwhile stays. False when the operator said no,
   * or all ended before there was an answer.
   */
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
    const runs = [...engine.activeCues()];
    services.control.emit('app.stopAll', { runningCount: runs.length });
    services.media.stopPreview();
    forgetErrors();
    const roots = runs.filter(({ parent }) => !parent);
    const fading = immediate ? [] : roots.filter(engine.fadesOut);
    if (fading.length > 0) {
      // Cues without a fade don't play on until the others are silent.
      for (const run of roots) {
        if (!fading.includes(run)) engine.stopActiveCue(run, { reason: 'stop-all' });
      }
      // Whatever goes wrong with a fade, all of them are stopped.
      await Promise.allSettled(fading.map(engine.fadeOutBranch));
    }
    await engine.endRuns(runs.filter(engine.isActiveCueStillRunning), 'stop-all');
    restoreSingleGroupInspectorSelection(services, runs);
    services.log('Stopped all cues');
    return true;
  }

  /** Asks whether all is to stop, as long as anything runs. */
  function ask(runningCount: number): true | Promise<boolean> {
    const nothingRuns = new AbortController();
    // Not with each change: where one cue follows another, there is a moment in which none runs.
    const lookSoon = oncePerFrame(services.clock, () => {
      if (engine.activeCues().length === 0) nothingRuns.abort();
    });
    const stopLooking = engine.onChange(lookSoon);
    const question = { action: 'stopAll', runningCount, isOver: nothingRuns.signal } as const;
    const answer = services.workspaceWindow.confirm(question);
    if (answer !== true) return answer.finally(stopLooking);
    stopLooking();
    return true;
  }

  /** Rows of cues that run are written when these end. */
  function forgetErrors(): void {
    for (const cue of services.show.lists.flatMap(({ cues }) => cues)) {
      if (getCueRuntimeState(cue) === 'ERROR') setCueRuntimeState(cue, 'READY');
    }
  }

  return {
    async stopAll({ skipConfirm, immediate } = {}) {
      const runningCount = engine.activeCues().length;
      if (skipConfirm || runningCount === 0) return stop(immediate);
      if (asked) return asked;
      const answer = ask(runningCount);
      if (answer === true) return stop(immediate);
      asked = answer
        .finally(() => {
          asked = null;
        })
        .then((isAgreed) => isAgreed && stop(immediate));
      return asked;
    },
  };
}
