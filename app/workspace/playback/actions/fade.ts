import { clampCueSourceMixerDb } from '../../../morvane-core/sound/levels';
import { getDurationSeconds, isGroupCue, isMediaCue, runtimeGains } from '../../show-model';
import type { Engine } from '../engine';
import { CueError, endPhaseAfter } from '../run/run';
import type { Action } from './control';

const STEP_MS = 33;

/**
 * Takes the source level of another cue to a new one, on a straight line in dB. That cue keeps it
 * when the fade is over, also for its next start.
 */
export function createFadeAction(engine: Engine): Action {
  const { services } = engine;

  return (run, { cue: target, number }) => {
    if (!isMediaCue(target) && !isGroupCue(target)) {
      throw new CueError('Fade Audio Gain Cue target does not support Source Mixer gain.');
    }
    const { mixer, show, log } = services;
    const from = mixer.getEffectiveCueSourceMixerDb(target);
    const to = clampCueSourceMixerDb(run.cue.fadeGainDb, -100);
    const seconds = getDurationSeconds(run.cue);
    const isInstant = seconds === 0;

    function step(): void {
      const left = seconds - engine.getMediaSeconds(run);
      const isSuperseded = runtimeGains(target).fadedBy !== run.id;
      if (isSuperseded || !show.homeOf(target)) {
        if (isSuperseded) log('Fade Cue superseded');
        engine.completeActiveCue(run);
      } else if (left > 0) {
        mixer.setCueSourceMixerDb(target, to + (from - to) * (left / seconds), 'runtime');
        endPhaseAfter(run, Math.min(STEP_MS, left * 1000), step);
      } else {
        mixer.setCueSourceMixerDb(target, to, 'runtime');
        log(`Fade Cue ${isInstant ? 'applied' : 'completed'} ${number}`);
        engine.completeActiveCue(run);
      }
    }

    // The newest fade has the target; one that moved it until now ends with its next step.
    runtimeGains(target).fadedBy = run.id;
    run.decks.push({
      seek: step,
      stop() {
        // Moved past its end, it has done its work. One that is stopped leaves the level as it is.
        const isSkipped = run.phase === 'playing' && runtimeGains(target).fadedBy === run.id;
        if (isSkipped) mixer.setCueSourceMixerDb(target, to, 'runtime');
      },
    });
    engine.beginCue(run);
    step();
    return undefined;
  };
}
