import type { PlayedCue } from '..';

/** What lowers a run while it plays. All are linear gains, 1 when nothing is lowered. */
export interface MovingGains {
  /** The gain of the fade in, fade out or stop fade. */
  transportFade: number;
  duck: number;
  envelope: number;
}

/** The gains belong to the run, so the next run of its cue begins without them. */
const gains = new WeakMap<PlayedCue, MovingGains>();

/** The gains of the run, to be read and written in place by the mixer alone. */
export function movingGains(run: PlayedCue): MovingGains {
  let own = gains.get(run);
  if (!own) {
    own = { transportFade: 1, duck: 1, envelope: 1 };
    gains.set(run, own);
  }
  return own;
}

export function productOf({ transportFade, duck, envelope }: MovingGains): number {
  return transportFade * duck * envelope;
}
