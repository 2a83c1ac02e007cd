import { LEVEL_RAMP_MS } from '../../../bridge/requests/voices';
import type { GainLine } from './gain-lines';
import { type MovingGains, productOf } from './moving-gains';

/**
 * Engines are asked for the level that belongs to a moment ahead, and go there on a straight line.
 * So nobody hears steps, nor that the page was busy for a moment.
 */

/** How the gains of a cue go on from now. */
export type MovingLines = Record<'ramp' | 'fadeOut' | 'duck' | 'envelope', GainLine>;

export interface Order {
  /** When the engine reaches the level that it was asked for. */
  dueInMs: number;
  /** The engine goes there in one jump. */
  jumps: boolean;
}

/** How often the lines are looked at. */
export const STEP_MS = 50;
const AHEAD_MS = 150;
/** A slow fade looks ahead by this share of its time, and so needs far fewer requests. */
const AHEAD_SHARE = 1 / 50;
/** A level that differs by more from what its moment needs is asked for anew. */
const TOLERANCE = 0.005;
/** An envelope that is off by more has jumped, and is to be heard there at once. */
const JUMP = 0.05;

/**
 * For which moment to ask now; null while the last order still leads along the lines. `asked` are
 * the gains that it was given.
 */
export function nextOrder(lines: MovingLines, asked: MovingGains, last: Order): Order | null {
  const isUnderWay = last.dueInMs > 0;
  // A jump is heard whole: another order on its way would make a slow fade of the rest.
  if (isUnderWay && last.jumps) return null;
  if (!isUnderWay && hasJumped(lines.envelope, asked)) {
    return { dueInMs: LEVEL_RAMP_MS, jumps: true };
  }
  // At a fade's beginning and after a seek the engine is off the lines, and has to get there soon.
  const isOnLines = isUnderWay && isNear(gainsIn(lines, last.dueInMs), asked);
  if (isOnLines && last.dueInMs > AHEAD_MS) return null;
  return { dueInMs: farthestOn(lines, isOnLines ? AHEAD_SHARE : 0), jumps: false };
}

export function gainsIn({ ramp, fadeOut, duck, envelope }: MovingLines, ms: number): MovingGains {
  return {
    transportFade: ramp.gainIn(ms) * fadeOut.gainIn(ms),
    duck: duck.gainIn(ms),
    envelope: envelope.gainIn(ms),
  };
}

function hasJumped(envelope: GainLine, asked: MovingGains): boolean {
  return Math.abs(envelope.gainIn(1) - asked.envelope) > JUMP;
}

function isNear(one: MovingGains, other: MovingGains): boolean {
  return Math.abs(productOf(one) - productOf(other)) <= TOLERANCE;
}

/**
 * How far ahead to ask: not beyond the end of a line, where it goes on differently. Only an
 * envelope turns between steps.
 */
function farthestOn(lines: MovingLines, share: number): number {
  const aheads = Object.values(lines).map(({ ms, leftMs }) =>
    Math.min(leftMs, Math.max(AHEAD_MS, ms * share)),
  );
  return Math.min(lines.envelope.leftMs, Math.max(STEP_MS, Math.min(...aheads)));
}
