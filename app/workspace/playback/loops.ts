import { asPlayed, getCueLoopRange, groupLoopIsOn, isEndless } from '../show-model';
import type { Engine } from './engine';
import type { Run } from './run/run';

export interface Loops {
  /** Lets the loop of the run go: it ends with this pass. Answers whether there was one to let go. */
  releaseActiveCueLoop(run: Run): boolean;
}

export function createLoops(engine: Engine): Loops {
  return {
    releaseActiveCueLoop(run) {
      const { cue, isGroup } = run;
      const played = asPlayed(run);
      const hasLoop = () =>
        run.player ? getCueLoopRange(played, run) !== null : isEndless(played, run);
      const looped = isGroup ? groupLoopIsOn(cue) : hasLoop();
      const released = looped && !run.loopReleased;
      run.loopReleased = true;
      for (const deck of run.decks) deck.releaseLoop?.();
      engine.services.watchdogLog('active-cue-loop-released', {
        activeId: run.id,
        cueNumber: cue.number,
        cueType: cue.type,
        released,
      });
      engine.changed();
      return released;
    },
  };
}
