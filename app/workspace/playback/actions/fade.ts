import { clampCueSourceMixerDb } from '../../../morvane-core/sound/levels';
import { type Cue, isGroupCue, isMediaCue, isPlayableCue } from '../../show-model';
import type { Engine } from '../engine';
import { getLengths } from '../run/lengths';
import { CueError, endPhaseAfter, type Run } from '../run/run';
import type { Action } from './control';

const STEP_MS = 33;
const SUPERSEDED = 'Fade Cue superseded';
const SILENCE_DB = -100;

/** Takes the source level of another cue to a new one, on a straight line in dB. */
export function createFadeAction(engine: Engine): Action {
  const { services } = engine;

  /**
   * The target is over already, or wasn't played tonight. Its next run would be silent, and nothing
   * would show why. A Fade that comes before its target, or before a Play cue that starts it and a
   * Fade that brings it up, prepares that run.
   */
  function comesTooLate(fade: Cue, target: Cue): boolean {
    if (levelOf(fade) > SILENCE_DB || services.mixer.isPartOfRun(target)) return false;
    const rows = services.show.homeOf(fade)?.cues ?? [];
    const behind = rows.slice(rows.indexOf(fade) + 1);
    return !behind.includes(target) && !isPlayedAndBroughtUp(target, behind);
  }

  function isPlayedAndBroughtUp(target: Cue, behind: readonly Cue[]): boolean {
    const acting = behind.filter((cue) => {
      if (!['Play', 'Fade'].includes(cue.type) || !isPlayableCue(cue)) return false;
      const found = engine.resolveActionTarget(cue);
      return found.status === 'ok' && found.cue === target;
    });
    const fade = acting.find(({ type }) => type === 'Fade');
    return fade !== undefined && fade !== acting[0] && levelOf(fade) > SILENCE_DB;
  }

  /** Lets the time of the Fade pass: what follows comes when it would have come. */
  function passTime(run: Run): void {
    const wait = () => {
      const left = getLengths(run).media - engine.getMediaSeconds(run);
      endPhaseAfter(run, left * 1000, () => engine.completeActiveCue(run));
    };
    run.decks.push({ seek: wait });
    engine.beginCue(run);
    wait();
  }

  return (run, { cue: target, number }) => {
    if (!isMediaCue(target) && !isGroupCue(target)) {
      throw new CueError('Fade Audio Gain Cue target does not support Source Mixer gain.');
    }
    const { mixer, show, log } = services;
    if (comesTooLate(run.cue, target)) {
      log(`Fade Cue target is not running: ${number}`);
      passTime(run);
      return undefined;
    }
    const to = levelOf(run.cue);
    const { media: seconds } = getLengths(run);
    const isInstant = seconds === 0;
    const fade = mixer.fadeSource(target);

    function step(): void {
      const left = seconds - engine.getMediaSeconds(run);
      if (fade.isSuperseded) {
        engine.completeOverruledCue(run, SUPERSEDED);
      } else if (!show.homeOf(target)) {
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
        // A Fade that was moved past its end has done its work; a stopped one leaves the level.
        if (run.phase === 'playing') fade.setDb(to);
      },
    });
    engine.beginCue(run);
    step();
    return undefined;
  };
}

function levelOf({ fadeGainDb }: Cue): number {
  return clampCueSourceMixerDb(fadeGainDb, SILENCE_DB);
}
