import type { Engine } from '../engine';
import { CueError } from '../run/run';
import type { Action } from './control';

/** GO of another cue, in whichever list it stands. */
export function createPlayAction(engine: Engine): Action {
  return (run, { cue, number }) => {
    if (run.playedBy.includes(cue)) throw new CueError(`Play Cue cycle detected at ${number}`);
    engine.beginCue(run);
    engine.playCue(cue, { playedBy: [...run.playedBy, run.cue], startedBy: run });
    return `Play Cue dispatched ${number}`;
  };
}
