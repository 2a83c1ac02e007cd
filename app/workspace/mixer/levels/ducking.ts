import { numberOf } from '../../../morvane-core/settings/stored-values';
import { dbToLinear } from '../../../morvane-core/sound/levels';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import { type Cue, getAudioAction, getDuckLevelDb, isMediaCue } from '../../show-model';
import type { OtherGains } from './fades';

/** What a cue lowers the others to, at most 0 dB, and within how many seconds. */
export interface Duck {
  levelDb: number;
  seconds: number;
}

const USUAL_SECONDS = 3;

/** Announcements lower the other cues while they run. */
export interface Ducking {
  /** Lowers other sound if the cue asks for it, and this one below cues that do. */
  activeCueStarted(active: ActiveCue): void;
  /** Lets the sound come back that the cue had lowered. */
  activeCueStopping(active: ActiveCue): void;
}

export function createDucking(
  services: Needs<'playback'>,
  gains: Pick<OtherGains, 'rampDuck'>,
): Ducking {
  /** What each running cue lowers the others to. */
  const ducks = new Map<ActiveCue, Duck>();

  /** The level to which the other cues lower this one. The deepest of them counts. */
  function targetOf(active: ActiveCue): number {
    const levels = [...ducks].map(([owner, { levelDb }]) => (owner === active ? 0 : levelDb));
    return dbToLinear(Math.min(0, ...levels));
  }

  function lowerAll(seconds: number): void {
    for (const active of services.playback.activeCues()) {
      if (isMediaCue(active.cue) && active.phase !== 'ended') {
        gains.rampDuck(active, targetOf(active), seconds);
      }
    }
  }

  return {
    activeCueStarted(active) {
      if (!isMediaCue(active.cue)) return;
      const duck = getCueDuck(active.cue);
      if (duck) {
        ducks.set(active, duck);
        lowerAll(duck.seconds);
      } else if (ducks.size > 0) {
        const seconds = Math.max(...[...ducks.values()].map((one) => one.seconds));
        gains.rampDuck(active, targetOf(active), seconds);
      }
    },

    activeCueStopping(active) {
      const duck = ducks.get(active);
      if (duck && ducks.delete(active)) lowerAll(duck.seconds);
    },
  };
}

/** Null for a cue that leaves the others alone. */
export function getCueDuck(cue: Cue): Duck | null {
  const { audioActionSource, duckTime = USUAL_SECONDS } = cue.startRules ?? {};
  const source = audioActionSource || 'running-audio';
  if (getAudioAction(cue) !== 'duck-audio' || source !== 'running-audio') return null;
  return { levelDb: getDuckLevelDb(cue), seconds: numberOf(duckTime, 0, 0) };
}
