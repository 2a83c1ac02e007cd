/** How a gain of a running cue goes on by itself. Milliseconds count from now. */
export interface GainLine {
  gainIn(ms: number): number;
  /** The whole length of the line: a slow one can be asked for further ahead. */
  ms: number;
  /** Until the end of the line, or the next point at which it bends. */
  leftMs: number;
}

export interface Ramp {
  readonly from: number;
  readonly to: number;
  readonly ms: number;
  passedMs: number;
}

export function rampLine(ramp: Ramp): GainLine {
  const { from, to, ms, passedMs } = ramp;
  return {
    ms,
    leftMs: ms - passedMs,
    gainIn: (ahead) =>
      passedMs + ahead >= ms ? to : from + ((to - from) * (passedMs + ahead)) / ms,
  };
}

/** From full level to silence. */
export function fadeOutLine(ms: number, leftMs: number): GainLine {
  return { ms, leftMs, gainIn: (ahead) => Math.min(1, Math.max(0, (leftMs - ahead) / ms)) };
}

/** A gain that stays as it is, however far ahead somebody looks. */
export function flatLine(gain: number): GainLine {
  return { ms: Number.MAX_VALUE, leftMs: Number.POSITIVE_INFINITY, gainIn: () => gain };
}
