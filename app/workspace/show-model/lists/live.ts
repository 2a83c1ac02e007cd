import type { CueSelection } from '../show';

/**
 * Whether GO alone says which cue is the next, since nobody has clicked on a row after it. Behind the
 * last cue of a list, whatever comes there is the next.
 */
export function isLeftToGo({ lead }: CueSelection): boolean {
  return lead !== undefined && (lead.go !== undefined || lead.isEnd === true);
}

/** Whether GO has led to the selected cue, and nobody has clicked on a row since. */
export function isLedByGo(selection: CueSelection): boolean {
  return isLeftToGo(selection) && !selection.lead?.isEnd;
}

/**
 * Whether a show is being played, so that the next GO isn't changed in passing. Between two of its
 * cues nothing may run, and GO has led to the next one all the same.
 */
export function isLive(selection: CueSelection, running: readonly unknown[]): boolean {
  return running.length > 0 || isLedByGo(selection);
}

/**
 * Whether a list is there to be played, and not to be built. In Show mode it always is, also before its
 * first GO and in the interval.
 */
export function isToBePlayed(
  selection: CueSelection,
  running: readonly unknown[],
  canEdit: boolean,
): boolean {
  return !canEdit || isLive(selection, running);
}
