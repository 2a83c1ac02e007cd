import { createQueue } from '../morvane-core/queue';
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

export function createLaterStarts(): LaterStarts {
  let decided: (windows: LaterStartWindows) => void;
  const windows = new Promise<LaterStartWindows>((resolve) => {
    decided = resolve;
  });
  const queue = createQueue();

  async function serve(start: LaterStart): Promise<Outcome> {
    const { openShow, bringToFront } = await windows;
    const show = await findMorvaneProjectArg(start.args, start.folder);
    if (show) return openShow(show);
    await bringToFront();
    return { ok: true };
  }

  return {
    serve: (start) => queue(() => serve(start)),
    firstWindowDecided: (windows) => decided(windows),
  };
}
