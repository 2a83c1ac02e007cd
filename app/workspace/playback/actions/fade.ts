import { clampCueSourceMixerDb } from '../../../morvane-core/sound/levels';
import { getDurationSeconds, isGroupCue, isMediaCue } from '../../show-model';
import type { Engine } from '../engine';
import { CueError, endPhaseAfter } from '../run/run';
import type { Action } from './control';

const STEP_MS = 33;
const SUPERSEDED = 'Fade Cue superseded';

/** Takes the source level of another cue to a new one, on a straight line in dB. */
export function createFadeAction(engine: Engine): Action {
  const { services } = engine;

  return (run, { cue: target, number }) => {
    if (!isMediaCue(target) && !isGroupCue(target)) {
      throw new CueError('Fade Audio Gain Cue target does not support Source Mixer gain.');
    }
    const { mixer, show, log } = services;
    const to = clampCueSourceMixerDb(run.cue.fadeGainDb, -100);
    const seconds = getDurationSeconds(run.cue);
    const isInstant = seconds === 0;
    const fade = mixer.fadeSource(target);

    function step(): void {
      const left = seconds - engine.getMediaSeconds(run);
      if (fade.isSuperseded || !show.homeOf(target)) {
        if (fade.isSuperseded) log(SUPERSEDED);
        engine.completeActiveCue(run);
      } else if (left > 0) {
        fade.setDb(to + (fade.fromDb - to) * (left / seconds));
        endPhaseAfter(run, Math.min(STEP_MS, left * 1000), step);
      } else {
        const isDone = fade.setDb(to);
        log(isDone ? `Fade Cue ${isInstant ? 'applied' : 'completed'} ${number}` : SUPERSEDED);
        engine.completeActiveCue(run);
      }
    }

    run.decks.push({
      seek: step,
      stop() {
        // Moved past its end, it has done its work. One that is stopped leaves the level as it is.
        if (run.phase === 'playing') fade.setDb(to);
      },
    });
    engine.beginCue(run);
    step();
    return undefined;
  };
}
