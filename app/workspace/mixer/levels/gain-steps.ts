import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import {
  asPlayed,
  getCueFadeSettings,
  getCueLoopRange,
  getDurationSeconds,
  getSoundEndSeconds,
} from '../../show-model';
import { envelopeLine, followsEnvelope } from './envelope';
import { fadeOutLine, flatLine, type GainLine, type Ramp, rampLine } from './gain-lines';
import { gainsIn, type MovingLines, nextOrder, type Order, STEP_MS } from './look-ahead';
import { type MovingGains, movingGains } from './moving-gains';

/** A cue has one level, so all that moves it goes into each request. */
export interface MovingCue {
  /** The gain to which ramps have brought the cue, apart from its fade-out. */
  gain: number;
  ramp: FadeRamp | null;
  fadeOut: { startSeconds: number } | null;
  duck: Ramp | null;
  /** What the engine was asked for last. */
  order: Order;
}

interface FadeRamp extends Ramp {
  resolve(reached: boolean): void;
}

/** Brings running cues along the lines on which their gains move. */
export interface GainSteps {
  /** What moves the cue now. */
  get(active: ActiveCue): MovingCue | undefined;
  /**
   * As `get`, with a new record when nothing moves the cue yet. What is added to it moves the cue
   * from the next step on.
   */
  movingOf(active: ActiveCue): MovingCue;
  /** As `movingOf`, brought to this moment, for a change that is heard at once. */
  movingNow(active: ActiveCue): MovingCue;
  /** The cue's media has jumped: its level there is sent at once, and once. */
  jump(active: ActiveCue): void;
  /** Sends where the cue goes, so many milliseconds after its last step. */
  step(active: ActiveCue, own: MovingCue, passedMs: number): void;
  endRamp(own: MovingCue, reached: boolean): void;
  /** Nothing moves the cue any more. */
  end(active: ActiveCue): void;
}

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
      const { transportFade } = movingGains(active);
      own = {
        gain: transportFade,
        ramp: null,
        fadeOut: null,
        duck: null,
        order: { dueInMs: 0, jumps: false },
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
    if (own.ramp) own.ramp.passedMs += passedMs;
    own.order.dueInMs = Math.max(0, own.order.dueInMs - passedMs);
    const lines = linesOf(active, own);
    const order = nextOrder(lines, movingGains(active), own.order);
    if (!order) return;
    own.gain = lines.ramp.gainIn(order.dueInMs);
    if (lines.ramp.leftMs <= 0) endRamp(own, true);
    if (lines.duck.leftMs <= 0) own.duck = null;
    if (order.dueInMs < STEP_MS) stepSoon(order.dueInMs);
    send(active, own, order, gainsIn(lines, order.dueInMs));
  }

  function send(active: ActiveCue, own: MovingCue, order: Order, gains: MovingGains): void {
    const asked = movingGains(active);
    if (isSame(gains, asked)) return;
    Object.assign(asked, gains);
    // A jump has to be over before anything else is asked for, also by the device's own clock.
    own.order = order.jumps ? { ...order, dueInMs: STEP_MS } : order;
    services.mixer.refresh(active, order.dueInMs);
  }

  function linesOf(active: ActiveCue, own: MovingCue): MovingLines {
    const duck = active.phase === 'starting' ? null : own.duck;
    return {
      ramp: own.ramp ? rampLine(own.ramp) : flatLine(own.gain),
      fadeOut: (own.fadeOut && naturalFadeOut(active, own.fadeOut)) ?? flatLine(1),
      duck: duck ? rampLine(duck) : flatLine(movingGains(active).duck),
      envelope: envelopeOf(active),
    };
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
    if (active.mediaStartTime === null) return flatLine(movingGains(active).envelope);
    if (!followsEnvelope(active)) return flatLine(1);
    return envelopeLine(asPlayed(active), services.playback.getMediaSeconds(active));
  }

  /**
   * The cue's fade-out towards the end of its media. It goes by the place in the media alone, so it
   * is right after any seek and change of the cue.
   */
  function naturalFadeOut(
    active: ActiveCue,
    { startSeconds }: { startSeconds: number },
  ): GainLine | null {
    const cue = asPlayed(active);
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
    own.order.dueInMs = 0;
    return own;
  }

  return {
    get: (active) => moving.get(active),
    movingOf,
    movingNow,
    jump(active) {
      movingOf(active).order.dueInMs = 0;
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

function isSame(one: MovingGains, other: MovingGains): boolean {
  return (
    one.transportFade === other.transportFade &&
    one.duck === other.duck &&
    one.envelope === other.envelope
  );
}
