import type { Engine } from '../engine';
import { type Action, onRunning } from './control';

/** Lets the loop of a cue or group go: it ends with this pass. */
export function createReleaseAction(engine: Engine): Action {
  return onRunning(engine, 'Release', (target, number) =>
    engine.releaseActiveCueLoop(target)
      ? `Release Cue released loop ${number}`
      : `Release Cue target is not looping: ${number}`,
  );
}
