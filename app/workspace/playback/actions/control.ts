import { errorText } from '../../../morvane-core/error-text';
import type { Cue } from '../../show-model';
import type { ActionTarget } from '..';
import type { Engine } from '../engine';
import { CueError, type Run } from '../run/run';
import type { Start } from '../start';

/**
 * What a control cue does with its target. Calls `beginCue` when it does it, and answers what the
 * log says of it; nothing when the cue goes on and sees to its own end. Throws what is wrong.
 */
export type Action = (run: Run, target: Target) => string | undefined;

export interface Target {
  readonly cue: Cue;
  /** As the operator wrote it. */
  readonly number: string;
}

/** How many Play cues may start each other in a row. */
const MAX_CONTROL_DISPATCH_DEPTH = 32;

const FAULTS: Record<Exclude<ActionTarget['status'], 'ok'>, string> = {
  empty: 'has no Action target',
  not_found: 'target not found: ',
  multiple_matches: 'target has multiple exact matches: ',
  non_playable: 'target is not playable: ',
  self_target: 'cannot target itself: ',
};

/** A control cue is done once it has acted, and also when it can't: the show goes on either way. */
export function createControlStart(engine: Engine, action: Action): Start {
  function findTarget({ cue, playedBy }: Run): Target {
    const { type } = cue;
    const label = cue.number || cue.name;
    if (playedBy.length >= MAX_CONTROL_DISPATCH_DEPTH) {
      throw new CueError(`${type} Cue recursion limit reached at ${label}`);
    }
    if (playedBy.includes(cue)) throw new CueError(`${type} Cue cycle detected at ${label}`);
    const target = engine.resolveActionTarget(cue);
    if (target.status === 'ok') return target;
    throw new CueError(`${type} Cue ${FAULTS[target.status]}${target.number}`);
  }

  return (run) => {
    let said: string | undefined;
    try {
      said = action(run, findTarget(run));
    } catch (error) {
      if (!(error instanceof CueError)) throw error;
      said = errorText(error);
    }
    if (said === undefined) return;
    engine.services.log(said);
    engine.completeActiveCue(run);
  };
}

/** Acts on the run of its target. It is no fault when there is none. */
export function onRunning(
  engine: Engine,
  type: string,
  act: (target: Run, number: string) => string,
): Action {
  return (run, { cue, number }) => {
    const active = engine.getActiveCue(cue);
    if (!active) return `${type} Cue target is not running: ${number}`;
    engine.beginCue(run);
    return act(active, number);
  };
}
