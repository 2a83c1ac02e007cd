import type { Engine } from '../engine';
import { getLengths } from '../run/lengths';
import { endPhaseAfter, type Run } from '../run/run';
import type { Start } from './index';

/** A Hold cue waits; of 0 seconds it is done at once. */
export function createHoldStart(engine: Engine): Start {
  return (run) => {
    engine.beginCue(run);
    playForItsTime(engine, run, 'Hold finished');
  };
}

/** A cue of a type that has nothing to play runs for its duration, or until it is stopped. */
export function createTimedStart(engine: Engine): Start {
  return (run) => {
    engine.beginCue(run);
    if (getLengths(run).media > run.startAtSeconds) playForItsTime(engine, run);
  };
}

function playForItsTime(engine: Engine, run: Run, message?: string): void {
  const playFrom = (seconds: number) => {
    const left = getLengths(run).media - seconds;
    endPhaseAfter(run, left * 1000, () => engine.finishCueWithPostWait(run, message));
  };
  run.decks.push({ seek: playFrom });
  playFrom(run.startAtSeconds);
}
