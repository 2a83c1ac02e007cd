import type { VoicePlace } from '../../../bridge/requests/passes';
import {
  behindHeld,
  type Passes,
  type Range,
  soundAhead,
  toFrame,
} from '../../../morvane-core/sound/passes';

export interface MissingSound extends Range {
  /** The sound is needed after so many frames, at the earliest. */
  after: number;
}

/**
 * What a voice needs next of its file and doesn't hold, within so many frames from where it stands,
 * up to the next piece that it holds.
 */
export function findMissingSound(
  passes: Passes,
  { seconds, stretch, made, held, fileEnd }: VoicePlace,
  frames: number,
): MissingSound | null {
  const place = { frame: toFrame(seconds), stretch, made };
  for (const { from, to, after } of soundAhead(passes, place, frames, fileEnd)) {
    const end = Math.min(to, fileEnd ?? Number.POSITIVE_INFINITY);
    const first = behindHeld(held, from);
    if (first >= end) continue;
    const next = Math.min(...held.map((piece) => piece.from).filter((start) => start > first));
    return { from: first, to: next, after: after + first - from };
  }
  return null;
}
