import type { Clock } from '../../../morvane-core/clock';
import type { Run } from '../run/run';

/** Somebody who aims at a card needs so long to see that another one stands there now. */
const SETTLE_MS = 500;

/** Which card stands where, so that no press meets one that it wasn't aimed at. */
export interface Places {
  /** The cards stand in this order now. */
  arrange(runs: readonly Run[]): void;
  /** Whether another card stood in the place of this one until just now. */
  hasJustCome(run: Run): boolean;
}

interface Place {
  run: Run | undefined;
  /** When the last card that stood here is forgotten. */
  settledAt: number;
}

export function createPlaces(clock: Pick<Clock, 'now'>): Places {
  let places: readonly Place[] = [];

  return {
    arrange(runs) {
      const settledAt = clock.now() + SETTLE_MS;
      const length = Math.max(runs.length, places.length);
      places = Array.from({ length }, (_, at): Place => {
        const run = runs[at];
        const last = places[at];
        if (last?.run && last.run !== run) return { run, settledAt };
        return { run, settledAt: last?.settledAt ?? 0 };
      });
    },
    hasJustCome(run) {
      const place = places.find((one) => one.run === run);
      return place !== undefined && clock.now() < place.settledAt;
    },
  };
}
