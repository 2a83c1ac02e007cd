import type { Clock } from '../morvane-core/clock';
import { createQueue } from '../morvane-core/queue';
import { within } from '../morvane-core/within';
import type { LaterStart, Outcome } from '../platform/instance-lock';
import { findMorvaneProjectArg } from './show-argument';

/** What a later start may do to the windows of the running instance. */
export interface LaterStartWindows {
  /** Opens the show in the workspace; a show that can't be read changes nothing. */
  openShow(path: string): Promise<Outcome>;
  /** Brings the workspace to the front, else the start window, which opens when there is none. */
  bringToFront(): Promise<void>;
}

export interface LaterStarts {
  /** For the instance lock. Waits until the first window is decided; starts are served in order. */
  serve(start: LaterStart): Promise<Outcome>;
  /** The first window is decided: what waits is served now. */
  firstWindowDecided(windows: LaterStartWindows): void;
}

/** A start whose drive is silent holds up the next one for no longer. */
const LONGEST_TURN_MS = 5000;

export function createLaterStarts(clock: Pick<Clock, 'after'>): LaterStarts {
  let decided: (windows: LaterStartWindows) => void;
  const windows = new Promise<LaterStartWindows>((resolve) => {
    decided = resolve;
  });
  const queue = createQueue();

  async function serve({ args, folder }: LaterStart, windows: LaterStartWindows): Promise<Outcome> {
    const show = await findMorvaneProjectArg(args, folder);
    if (show) return windows.openShow(show);
    await windows.bringToFront();
    return { ok: true };
  }

  return {
    async serve(start) {
      const open = await windows;
      const { served } = await queue(async () => {
        const served = serve(start, open);
        await within(
          clock,
          LONGEST_TURN_MS,
          served.catch(() => {}),
        );
        return { served };
      });
      return served;
    },
    firstWindowDecided: (windows) => decided(windows),
  };
}
