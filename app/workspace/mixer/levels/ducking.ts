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
  /** The gain to which each cue was sent last. */
  const targets = new WeakMap<ActiveCue, number>();
  let stopFollowing = () => {};

  /**
   * The level to which the other cues lower this one. The deepest of them counts, and none that
   * stands still.
   */
  function targetOf(active: ActiveCue): number {
    const others = [...ducks].filter(([{ pausedAt }]) => pausedAt === null);
    const levels = others.map(([owner, { levelDb }]) => (owner === active ? 0 : levelDb));
    return dbToLinear(Math.min(0, ...levels));
  }

  function lower(active: ActiveCue, seconds: number): void {
    const target = targetOf(active);
    targets.set(active, target);
    gains.rampDuck(active, target, seconds);
  }

  function lowerAll(seconds: number): void {
    for (const active of services.playback.activeCues()) {
      if (isMediaCue(active.cue) && active.phase !== 'ended') lower(active, seconds);
    }
  }

  function getLongest(): number {
    return Math.max(0, ...[...ducks.values()].map(({ seconds }) => seconds));
  }

  /** A paused cue keeps its level: resumed together with an announcement, it goes on below that. */
  function followPauses(): void {
    for (const active of services.playback.activeCues()) {
      const isOff = targets.has(active) && targets.get(active) !== targetOf(active);
      if (isOff && active.pausedAt === null) lower(active, getLongest());
    }
  }

  return {
    activeCueStarted(active) {
      if (!isMediaCue(active.cue)) return;
      const duck = getCueDuck(active.cue);
      if (duck) {
        if (ducks.size === 0) stopFollowing = services.playback.onChange(followPauses);
        ducks.set(active, duck);
        lowerAll(duck.seconds);
      } else if (ducks.size > 0) {
        // At its full level it would drown the words under which it begins.
        lower(active, 0);
      }
    },

    activeCueStopping(active) {
      const duck = ducks.get(active);
      if (!duck) return;
      ducks.delete(active);
      lowerAll(duck.seconds);
      if (ducks.size === 0) stopFollowing();
    },
  };
}

/** What the cue lowers others to; null when it leaves them alone. */
export function getCueDuck(cue: Cue): Duck | null {
  const { audioActionSource, duckTime = USUAL_SECONDS } = cue.startRules ?? {};
  const source = audioActionSource || 'running-audio';
  if (getAudioAction(cue) !== 'duck-audio' || source !== 'running-audio') return null;
  return { levelDb: getDuckLevelDb(cue), seconds: numberOf(duckTime, 0, 0) };
}
