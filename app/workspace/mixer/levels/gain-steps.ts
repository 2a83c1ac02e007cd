import { LEVEL_RAMP_MS } from '../../../bridge/requests/voices';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import {
  getCueFadeSettings,
  getCueLoopRange,
  getDurationSeconds,
  getSoundEndSeconds,
  type RuntimeGains,
  runtimeGains,
} from '../../show-model';
import { envelopeLine, followsEnvelope } from './envelope';
import { fadeOutLine, flatLine, type GainLine, type Ramp, rampLine } from './gain-lines';

/** A cue has one level, so all that moves it goes into each request. */
export interface MovingCue {
  /** The gain to which ramps have brought the cue, apart from its fade-out. */
  gain: number;
  ramp: FadeRamp | null;
  fadeOut: { startSeconds: number } | null;
  duck: Ramp | null;
  /** When the engine reaches the level that it was asked for last. */
  dueInMs: number;
  /** It goes there in one jump. */
  jumps: boolean;
}

interface FadeRamp extends Ramp {
  resolve(reached: boolean): void;
}

/** Brings running cues along the lines on which their gains move. */
export interface GainSteps {
  /** What moves the cue now. */
  get(active: ActiveCue): MovingCue | undefined;
  /**
   * The same record, made when nothing moves the cue yet. What is added to it moves the cue from
   * the next step on.
   */
  movingOf(active: ActiveCue): MovingCue;
  /** The cue with everything that moves it brought to this moment, for a change that is heard at once. */
  movingNow(active: ActiveCue): MovingCue;
  /** The cue's media has jumped: its level there is sent at once, and once. */
  jump(active: ActiveCue): void;
  /** Sends where the cue goes, so many milliseconds after its last step. */
  step(active: ActiveCue, own: MovingCue, passedMs: number): void;
  endRamp(own: MovingCue, reached: boolean): void;
  /** Nothing moves the cue any more. */
  end(active: ActiveCue): void;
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
/** An envelope that is off by more has jumped, and is to be heard there at once. */
const JUMP = 0.05;
/** What is asked for is heard a little later, and the end of a fade-out has to be silent. */
const HEARD_LATE_MS = 25;

export function createGainSteps(services: Needs<'clock' | 'playback' | 'mixer'>): GainSteps {
  const { clock } = services;
  const moving = new Map<ActiveCue, MovingCue>();
  let lastStep = 0;
  let stopSteps: (() => void) | null = null;
  let extraStep: { at: number; cancel: () => void } | null = null;

  function movingOf(active: ActiveCue): MovingCue {
    let own = moving.get(active);
    if (!own) {
      const { transportFade } = runtimeGains(active.cue);
      own = {
        gain: transportFade,
        ramp: null,
        fadeOut: null,
        duck: null,
        dueInMs: 0,
        jumps: false,
      };
      moving.set(active, own);
    }
    if (!stopSteps) {
      lastStep = clock.now();
      stopSteps = clock.every(STEP_MS, stepAll);
    }
    return own;
  }

  function stepAll(): void {
    const now = clock.now();
    for (const [active, own] of moving) {
      const passed = Math.max(0, (active.pausedAt ?? now) - lastStep);
      if (own.duck && active.phase !== 'starting') own.duck.passedMs += now - lastStep;
      step(active, own, passed);
      const isAtRest = !own.ramp && !own.fadeOut && !own.duck && !followsEnvelope(active);
      if (isAtRest) moving.delete(active);
    }
    lastStep = now;
    if (moving.size > 0) return;
    stopSteps?.();
    stopSteps = null;
  }

  function step(active: ActiveCue, own: MovingCue, passedMs: number): void {
    const { cue } = active;
    if (own.ramp) own.ramp.passedMs += passedMs;
    own.dueInMs = Math.max(0, own.dueInMs - passedMs);
    const ramp = own.ramp ? rampLine(own.ramp) : flatLine(own.gain);
    const fadeOut = (own.fadeOut && naturalFadeOut(active, own.fadeOut)) ?? flatLine(1);
    const gains = runtimeGains(cue);
    const duck =
      own.duck && active.phase !== 'starting' ? rampLine(own.duck) : flatLine(gains.duck);
    const envelope = envelopeOf(active);
    const gainsIn = (ms: number): MovingGains => ({
      transportFade: ramp.gainIn(ms) * fadeOut.gainIn(ms),
      duck: duck.gainIn(ms),
      envelope: envelope.gainIn(ms),
    });

    // A jump is heard whole: another order on its way would make a slow fade of the rest.
    if (own.jumps && own.dueInMs > 0) return;
    // At a fade's beginning and after a seek the engine is off the line, and has to get there soon.
    const isOnLine =
      own.dueInMs > 0 && Math.abs(productOf(gainsIn(own.dueInMs)) - productOf(gains)) <= TOLERANCE;
    if (isOnLine && own.dueInMs > AHEAD_MS) return;
    own.jumps = own.dueInMs === 0 && Math.abs(envelope.gainIn(1) - gains.envelope) > JUMP;
    const aheadMs = own.jumps
      ? LEVEL_RAMP_MS
      : Math.min(
          aheadOn([ramp, fadeOut, duck, envelope], isOnLine ? AHEAD_SHARE : 0),
          envelope.leftMs,
        );

    const next = gainsIn(aheadMs);
    own.gain = ramp.gainIn(aheadMs);
    if (ramp.leftMs <= 0) endRamp(own, true);
    if (duck.leftMs <= 0) own.duck = null;
    if (aheadMs < STEP_MS) stepSoon(aheadMs);
    if (isSame(next, gains)) return;
    Object.assign(gains, next);
    // The device's clock may be a little behind the page's.
    own.dueInMs = own.jumps ? STEP_MS : aheadMs;
    services.mixer.refresh(active, aheadMs);
  }

  /** An envelope turns at its keyframes, whenever the steps come. */
  function stepSoon(ms: number): void {
    const at = clock.now() + ms;
    if (extraStep && extraStep.at <= at) return;
    extraStep?.cancel();
    const cancel = clock.after(ms, () => {
      extraStep = null;
      stepAll();
    });
    extraStep = { at, cancel };
  }

  /** Until the cue is heard, it waits at the level of its first sample. */
  function envelopeOf(active: ActiveCue): GainLine {
    const { cue, mediaStartTime } = active;
    if (mediaStartTime === null) return flatLine(runtimeGains(cue).envelope);
    if (!followsEnvelope(active)) return flatLine(1);
    return envelopeLine(cue, services.playback.getMediaSeconds(active));
  }

  /**
   * The cue's fade-out towards the end of its media. It goes by the place in the media alone, so it
   * is right after any seek and change of the cue.
   */
  function naturalFadeOut(
    active: ActiveCue,
    { startSeconds }: { startSeconds: number },
  ): GainLine | null {
    const { cue } = active;
    // The page's own player passes by the Out point and the markers, and ends with the file.
    const end = active.player ? getDurationSeconds(cue) : getSoundEndSeconds(cue);
    const seconds = Math.min(getCueFadeSettings(cue, 0).fadeOut, end - startSeconds);
    if (seconds <= 0 || getCueLoopRange(cue, active)) return null;
    const leftSeconds = end - services.playback.getMediaSeconds(active);
    return fadeOutLine(seconds * 1000, leftSeconds * 1000 - HEARD_LATE_MS);
  }

  function endRamp(own: MovingCue, reached: boolean): void {
    const { ramp } = own;
    own.ramp = null;
    ramp?.resolve(reached);
  }

  function movingNow(active: ActiveCue): MovingCue {
    stepAll();
    const own = movingOf(active);
    own.dueInMs = 0;
    return own;
  }

  return {
    get: (active) => moving.get(active),
    movingOf,
    movingNow,
    jump(active) {
      movingOf(active).dueInMs = 0;
      stepAll();
    },
    step,
    endRamp,
    end(active) {
      const own = moving.get(active);
      if (!own) return;
      moving.delete(active);
      endRamp(own, false);
    },
  };
}

type MovingGains = Pick<RuntimeGains, 'transportFade' | 'duck' | 'envelope'>;

function productOf({ transportFade, duck, envelope }: MovingGains): number {
  return transportFade * duck * envelope;
}

function isSame(one: MovingGains, other: MovingGains): boolean {
  return (
    one.transportFade === other.transportFade &&
    one.duck === other.duck &&
    one.envelope === other.envelope
  );
}

/** How far ahead to ask. Not beyond the end of a line, where it goes on differently. */
function aheadOn(lines: readonly GainLine[], share: number): number {
  const aheads = lines.map(({ ms, leftMs }) => Math.min(leftMs, Math.max(AHEAD_MS, ms * share)));
  return Math.max(STEP_MS, Math.min(...aheads));
}
