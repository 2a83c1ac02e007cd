import type { Engine } from '../engine';
import { CueError } from '../run/run';
import type { Action } from './control';

/** GO of another cue, in whichever list it stands. */
export function createPlayAction(engine: Engine): Action {
  return (run, { cue, number }) => {
    if (run.playedBy.includes(cue)) throw new CueError(`Play Cue cycle detected at ${number}`);
    engine.beginCue(run);
    // The next GO stays what it is. Only behind the last cue of the list there was none: then it is
    // what comes after the target.
    const isLast = engine.services.show.visible.selection.current === run.cue;
    engine.playCue(cue, {
      playedBy: [...run.playedBy, run.cue],
      spare: run,
      ...(!isLast && { suppressSelectionAdvance: true }),
    });
    return `Play Cue dispatched ${number}`;
  };
}
