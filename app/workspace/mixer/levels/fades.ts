import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import { getCueFadeSettings } from '../../show-model';
import type { Fades } from '..';
import { followsEnvelope, prepareEnvelope } from './envelope';
import { rampLine } from './gain-lines';
import { createGainSteps } from './gain-steps';
import { movingGains } from './moving-gains';

/** What moves the gains of running cues beside their own fades. */
export interface OtherGains {
  /** The cue is about to be readied: it is silent until its fade-in begins, if it has one. */
  waitForFadeIn(active: ActiveCue): void;
  /** Lowers the cue below others, or lets it come back; also while it is paused. */
  rampDuck(active: ActiveCue, gain: number, seconds: number): void;
  /** Ends all that moves the cue's gains. It stays as loud as it is. */
  endAll(active: ActiveCue): void;
  /** Sends the level that the cue's envelope has here at once, and follows it from now on. */
  followEnvelope(active: ActiveCue): void;
}

export function createFades(services: Needs<'clock' | 'playback' | 'mixer'>): Fades & OtherGains {
  const steps = createGainSteps(services);

  function rampActiveCueTransportGain(
    active: ActiveCue,
    gain: number,
    seconds: number,
  ): Promise<boolean> {
    const own = steps.movingNow(active);
    if (own.ramp) own.gain = rampLine(own.ramp).gainIn(0);
    steps.endRamp(own, false);
    return new Promise((resolve) => {
      own.ramp = { from: own.gain, to: gain, ms: seconds * 1000, passedMs: 0, resolve };
      steps.step(active, own, 0);
    });
  }

  return {
    rampActiveCueTransportGain,

    waitForFadeIn(active) {
      if (getCueFadeSettings(active.cue, 0).fadeIn > 0) movingGains(active).transportFade = 0;
    },

    beginCueFadeIn(active) {
      const { fadeIn } = getCueFadeSettings(active.cue, 0);
      if (fadeIn > 0) rampActiveCueTransportGain(active, 1, fadeIn);
    },

    armNaturalCueFadeOut(active, startSeconds) {
      if (getCueFadeSettings(active.cue, 0).fadeOut === 0) return;
      const own = steps.movingOf(active);
      own.fadeOut = { startSeconds: Math.min(startSeconds, own.fadeOut?.startSeconds ?? Infinity) };
    },

    endAll: steps.end,

    rampDuck(active, gain, seconds) {
      const gains = movingGains(active);
      if (gain === gains.duck && !steps.get(active)?.duck) return;
      if (seconds === 0) {
        const own = steps.get(active);
        if (own) own.duck = null;
        gains.duck = gain;
        services.mixer.refresh(active);
        return;
      }
      const own = steps.movingNow(active);
      const from = own.duck ? rampLine(own.duck).gainIn(0) : gains.duck;
      own.duck = { from, to: gain, ms: seconds * 1000, passedMs: 0 };
      steps.step(active, own, 0);
    },

    followEnvelope(active) {
      if (!followsEnvelope(active) && movingGains(active).envelope === 1) return;
      if (active.mediaStartTime !== null) return steps.jump(active);
      prepareEnvelope(active, services.playback.getMediaSeconds(active));
      services.mixer.refresh(active);
    },
  };
}
