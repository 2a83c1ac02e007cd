import type { Clock } from '../../../morvane-core/clock';
import type { Run } from '../run/run';

/** Somebody who aims at a card needs so long to see that another one stands there now. */
const SETTLE_MS = 500;

/** Which card stands where, so that no press meets one that it wasn't aimed at. */
export interface Places {
  /**
   * The cards have been drawn anew: where each stood on the screen right before that, and where it
   * stands right after. What the operator scrolls between two drawings has come nowhere by itself.
   */
  arrange(before: readonly Place[], after: readonly Place[]): void;
  /** Whether another card stood in the place of this one until just now. */
  hasJustCome(run: Run): boolean;
}

/** In pixels of the window. */
export interface Place {
  run: Run;
  top: number;
  bottom: number;
}

export function createPlaces(clock: Pick<Clock, 'now'>): Places {
  /** Places that a card has left, and until when it counts as standing there. */
  let left: readonly (Place & { until: number })[] = [];
  /** When whoever aims at a card that has moved or come sees it. */
  const settledAt = new WeakMap<Run, number>();

  return {
    arrange(before, after) {
      const now = clock.now();
      const justLeft = before.filter((place) => !isAmong(after, place));
      left = [
        ...left.filter(({ until }) => until > now),
        ...justLeft.map((place) => ({ ...place, until: now + SETTLE_MS })),
      ];
      for (const place of after.filter((one) => !isAmong(before, one))) {
        const others = left.filter((one) => one.run !== place.run && overlap(one, place));
        settledAt.set(place.run, Math.max(0, ...others.map(({ until }) => until)));
      }
    },
    hasJustCome: (run) => clock.now() < (settledAt.get(run) ?? 0),
  };
}

function isAmong(places: readonly Place[], { run, top }: Place): boolean {
  return places.some((one) => one.run === run && Math.abs(one.top - top) < 1);
}

function overlap(one: Place, other: Place): boolean {
  return one.top < other.bottom && other.top < one.bottom;
}
