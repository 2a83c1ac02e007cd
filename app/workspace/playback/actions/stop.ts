import type { Engine } from '../engine';
import { type Action, onRunning } from './control';

/** Stops a cue and all that it started, at once. */
export function createStopAction(engine: Engine): Action {
  return onRunning(engine, 'Stop', (target, number) => {
    engine.stopActiveCue(target, { reason: 'stop-cue-target' });
    return `Stop Cue dispatched ${number}`;
  });
}
