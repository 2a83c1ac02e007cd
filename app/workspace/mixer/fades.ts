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
  /** When the engine reaches the level that it was asked for last. */
  dueInMs: number;
}

interface Ramp {
  from: number;
  to: number;
  ms: number;
  passedMs: number;
  resolve(reached: boolean): void;
}

interface Line {
  ms: number;
  /** Until its end. */
  leftMs: number;
}

const STEP_MS = 50;
/**
 * Each step asks for the level that belongs to a moment so far ahead, and the engine goes there on a
 * straight line. So nobody hears steps, nor that the page was busy for a moment.
 */
const AHEAD_MS = 150;
/** A slow fade looks ahead by this share of its time, and so needs far fewer requests. */
const AHEAD_SHARE = 1 / 50;
/** A level that differs by more from what its moment needs is asked for anew. */
const TOLERANCE = 0.005;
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
      own = { gain: runtimeGains(active.cue).transportFade, ramp: null, fadeOut: null, dueInMs: 0 };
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

  function step(active: ActiveCue, own: CueFades, passedMs: number): void {
    const { ramp } = own;
    if (ramp) ramp.passedMs += passedMs;
    own.dueInMs = Math.max(0, own.dueInMs - passedMs);
    const fadeOut = own.fadeOut && fadeOutLine(active, own.fadeOut.startSeconds);
    const rampedIn = (ms: number) => (ramp ? rampGain(ramp, ms) : own.gain);
    const gainIn = (ms: number) => rampedIn(ms) * (fadeOut ? fadeOutGain(fadeOut, ms) : 1);
    const gains = runtimeGains(active.cue);

    // At a fade's beginning and after a seek the engine is off the line, and has to get there soon.
    const isOnLine =
      own.dueInMs > 0 && Math.abs(gainIn(own.dueInMs) - gains.transportFade) <= TOLERANCE;
    if (isOnLine && own.dueInMs > AHEAD_MS) return;
    const rampLine = ramp && { ms: ramp.ms, leftMs: ramp.ms - ramp.passedMs };
    const lines = [rampLine, fadeOut].filter((line) => line !== null);
    const aheadMs = aheadOn(lines, isOnLine ? AHEAD_SHARE : 0);

    const gain = gainIn(aheadMs);
    own.gain = rampedIn(aheadMs);
    if (rampLine && rampLine.leftMs <= 0) endRamp(own, true);
    if (gain === gains.transportFade) return;
    gains.transportFade = gain;
    own.dueInMs = aheadMs;
    services.mixer.refresh(active, aheadMs);
  }

  /** It goes by the place in the media alone, so it is right after any seek and change of the cue. */
  function fadeOutLine(active: ActiveCue, startSeconds: number): Line | null {
    const { cue } = active;
    const end = getDurationSeconds(cue);
    const seconds = Math.min(getCueFadeSettings(cue, 0).fadeOut, end - startSeconds);
    if (seconds <= 0 || getCueLoopRange(cue, active)) return null;
    const leftSeconds = end - services.playback.getMediaSeconds(active);
    return { ms: seconds * 1000, leftMs: leftSeconds * 1000 - HEARD_LATE_MS };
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
    if (own.ramp) own.gain = rampGain(own.ramp, 0);
    endRamp(own, false);
    own.dueInMs = 0;
    return new Promise((resolve) => {
      own.ramp = { from: own.gain, to: gain, ms: seconds * 1000, passedMs: 0, resolve };
      // A voice that isn't heard yet would jump to the first level, so it waits for the next step.
      if (seconds === 0 || own.gain > 0) step(active, own, 0);
      // That one adds all that has passed since the last, for every fade.
      if (own.ramp) own.ramp.passedMs = lastStep - clock.now();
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

/** How far ahead to ask. Not beyond the end of a line, where it goes on differently. */
function aheadOn(lines: readonly Line[], share: number): number {
  const aheads = lines.map(({ ms, leftMs }) => Math.min(leftMs, Math.max(AHEAD_MS, ms * share)));
  return aheads.length === 0 ? AHEAD_MS : Math.max(STEP_MS, Math.min(...aheads));
}

function rampGain({ from, to, ms, passedMs }: Ramp, aheadMs: number): number {
  return passedMs + aheadMs >= ms ? to : from + ((to - from) * (passedMs + aheadMs)) / ms;
}

function fadeOutGain({ ms, leftMs }: Line, aheadMs: number): number {
  return Math.min(1, Math.max(0, (leftMs - aheadMs) / ms));
}
