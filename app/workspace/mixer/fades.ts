import type { ActiveCue } from '../playback';
import type { Needs } from '../services';
import {
  getCueFadeSettings,
  getCueLoopRange,
  getDurationSeconds,
  runtimeGains,
} from '../show-model';

/**
 * The fades of a running cue. They go on through a seek and stand still in a pause, and a stop fade
 * begins from wherever the others have taken the cue.
 */
export interface Fades {
  /** Begins the cue's fade-in, if it has one, with its first sound. */
  beginCueFadeIn(active: ActiveCue): void;
  /**
   * From now on the cue fades out towards the end of its media, if it does. Its sound begins at
   * this second of it. After a seek it goes on by itself.
   */
  armNaturalCueFadeOut(active: ActiveCue, atSeconds: number): void;
  /** Takes the cue to a gain from 0 to 1. False when something else took over or it ended. */
  rampActiveCueTransportGain(active: ActiveCue, gain: number, seconds: number): Promise<boolean>;
  /** Ends every fade of the cue. It stays as loud as it is. */
  cancelActiveCueTransportFade(active: ActiveCue): void;
}

interface CueFades {
  /** What ramps have made of the cue, apart from its fade-out. */
  gain: number;
  ramp: Ramp | null;
  fadeOut: { startSeconds: number } | null;
}

interface Ramp {
  from: number;
  to: number;
  ms: number;
  passedMs: number;
  resolve(reached: boolean): void;
}

/** The mixer goes on its own ramp from one step to the next, so nobody hears steps. */
const STEP_MS = 25;
/** What is asked for is heard a little later, and the end of a fade-out has to be silent. */
const HEARD_LATE_MS = 25;

export function createFades(services: Needs<'clock' | 'playback' | 'mixer'>): Fades {
  const { clock } = services;
  const fading = new Map<ActiveCue, CueFades>();
  let lastStep = 0;
  let stopSteps: (() => void) | null = null;

  function fadesOf(active: ActiveCue): CueFades {
    let own = fading.get(active);
    if (!own) {
      own = { gain: runtimeGains(active.cue).transportFade, ramp: null, fadeOut: null };
      fading.set(active, own);
    }
    if (!stopSteps) {
      lastStep = clock.now();
      stopSteps = clock.every(STEP_MS, stepAll);
    }
    return own;
  }

  function stepAll(): void {
    const now = clock.now();
    for (const [active, own] of fading) {
      const passed = Math.max(0, (active.pausedAt ?? now) - lastStep);
      step(active, own, passed);
      if (!own.ramp && !own.fadeOut) fading.delete(active);
    }
    lastStep = now;
    if (fading.size > 0) return;
    stopSteps?.();
    stopSteps = null;
  }

  /** Each step asks for the level at which the next one will find the cue. */
  function step(active: ActiveCue, own: CueFades, passedMs: number): void {
    const { ramp } = own;
    if (ramp) {
      ramp.passedMs += passedMs;
      const progress = Math.min(1, (ramp.passedMs + STEP_MS) / ramp.ms);
      own.gain = ramp.from + (ramp.to - ramp.from) * progress;
      if (ramp.passedMs >= ramp.ms) endRamp(own, true);
    }
    const gains = runtimeGains(active.cue);
    const gain = own.gain * (own.fadeOut ? fadeOutGain(active, own.fadeOut.startSeconds) : 1);
    if (gain === gains.transportFade) return;
    gains.transportFade = gain;
    services.mixer.refresh(active, STEP_MS);
  }

  /** It goes by the place in the media alone, so it is right after any seek and change of the cue. */
  function fadeOutGain(active: ActiveCue, startSeconds: number): number {
    const { cue } = active;
    const { fadeOut } = getCueFadeSettings(cue, 0);
    const end = getDurationSeconds(cue);
    const seconds = Math.min(fadeOut, end - startSeconds);
    if (seconds <= 0 || getCueLoopRange(cue, active)) return 1;
    const ahead = (STEP_MS + HEARD_LATE_MS) / 1000;
    const left = end - services.playback.getMediaSeconds(active) - ahead;
    return Math.min(1, Math.max(0, left / seconds));
  }

  function endRamp(own: CueFades, reached: boolean): void {
    const { ramp } = own;
    own.ramp = null;
    ramp?.resolve(reached);
  }

  function rampActiveCueTransportGain(
    active: ActiveCue,
    gain: number,
    seconds: number,
  ): Promise<boolean> {
    const own = fadesOf(active);
    endRamp(own, false);
    return new Promise((resolve) => {
      own.ramp = { from: own.gain, to: gain, ms: seconds * 1000, passedMs: 0, resolve };
      step(active, own, 0);
    });
  }

  return {
    rampActiveCueTransportGain,

    beginCueFadeIn(active) {
      const { fadeIn } = getCueFadeSettings(active.cue, 0);
      if (fadeIn > 0) rampActiveCueTransportGain(active, 1, fadeIn);
    },

    armNaturalCueFadeOut(active, startSeconds) {
      if (getCueFadeSettings(active.cue, 0).fadeOut === 0) return;
      const own = fadesOf(active);
      own.fadeOut = { startSeconds: Math.min(startSeconds, own.fadeOut?.startSeconds ?? Infinity) };
    },

    cancelActiveCueTransportFade(active) {
      const own = fading.get(active);
      if (!own) return;
      fading.delete(active);
      endRamp(own, false);
    },
  };
}
