import { dbToLinear } from '../../../morvane-core/sound/levels';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import { type Cue, isMediaCue } from '../../show-model';
import type { Ducking } from '..';
import type { OtherGains } from './fades';

/** What a cue lowers the others to, at most 0 dB, and within how many seconds. */
export interface Duck {
  levelDb: number;
  seconds: number;
}

const USUAL: Duck = { levelDb: -12, seconds: 3 };

export function createDucking(services: Needs<'playback'>, gains: OtherGains): Ducking {
  /** Of the cues that run and lower others. */
  const ducks = new Map<ActiveCue, Duck>();

  /** The deepest of the others wins. */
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
export function getCueDuck({ startRules: rules }: Cue): Duck | null {
  const action = rules?.audioAction ?? (rules?.duckAudioEnabled ? 'duck-audio' : 'none');
  const source = rules?.audioActionSource || 'running-audio';
  if (action !== 'duck-audio' || source !== 'running-audio') return null;
  return {
    levelDb: Math.min(0, numberIn(rules?.duckLevelDb ?? rules?.duckAmountDb) ?? USUAL.levelDb),
    seconds: Math.max(0, numberIn(rules?.duckTime ?? USUAL.seconds) ?? 0),
  };
}

function numberIn(stored: unknown): number | null {
  const number = String(stored ?? '').trim() === '' ? Number.NaN : Number(stored);
  return Number.isFinite(number) ? number : null;
}
