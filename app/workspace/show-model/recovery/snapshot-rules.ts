import type { WhoseSnapshot } from '../../../bridge/requests/shows';

/** What happens to the open show, as far as snapshots of unsaved work are concerned. */
export type ShowEvent =
  /** The page begins, with a show or without one: at a start, and after a crash. */
  | 'started'
  /** The page begins with "New Project" of the start window. */
  | 'started new'
  | 'new'
  | 'opened'
  /** A snapshot was opened. */
  | 'recovered'
  | 'saved'
  | 'closed';

/** Snapshots go by the path of their show, which is empty for all that were never saved. */
export interface Consequence {
  /** Whose snapshot goes, if any. */
  clears: string | null;
  /** Whose snapshots are offered, in this order, until the operator wants one. */
  offers: readonly WhoseSnapshot[];
}

/**
 * Decides which snapshots are offered when, and which ones go. `path` is that of the show that is
 * open now, `own` the snapshot with the unsaved work of the one that was open until then.
 *
 * Only `own` ever goes unasked, once its work is saved or given up. All others are what crashes have
 * left: they stay until the operator discards that very one. So a show's snapshot is offered before
 * anything is written in its place. Exit is no event here, as it leaves everything as a crash does.
 */
export function snapshotsAfter(
  event: ShowEvent,
  { path, own }: { path: string; own: string | null },
): Consequence {
  switch (event) {
    case 'started':
      return { clears: null, offers: [{ path }, 'newest'] };
    case 'started new':
      // All others are offered when their show is opened.
      return { clears: null, offers: [{ path }, 'newest without a file'] };
    case 'new':
    case 'opened':
      return { clears: own, offers: [{ path }] };
    case 'recovered':
    case 'saved':
    case 'closed':
      return { clears: own, offers: [] };
  }
}
