import type { Engine } from '../engine';
import { type Action, onRunning } from './control';

/** Pauses a cue and all that it started. */
export function createPauseAction(engine: Engine): Action {
  return onRunning(engine, 'Pause', (target, number) => {
    engine.setActiveCuePaused(target, true);
    return `Pause Cue dispatched ${number}`;
  });
}
