import { getCueLoopRange, groupLoopIsOn } from '../show-model';
import type { Engine } from './engine';
import type { Run } from './run';

export interface Loops {
  /** Lets the loop of the run go: it ends with this pass. Whether it had one. */
  releaseActiveCueLoop(run: Run): boolean;
}

export function createLoops(engine: Engine): Loops {
  return {
    releaseActiveCueLoop(run) {
      const { cue, isGroup } = run;
      const looped = isGroup ? groupLoopIsOn(cue) : getCueLoopRange(cue, run) !== null;
      const released = looped && !run.loopReleased;
      run.loopReleased = true;
      for (const deck of run.decks) deck.releaseLoop?.();
      engine.changed();
      return released;
    },
  };
}
