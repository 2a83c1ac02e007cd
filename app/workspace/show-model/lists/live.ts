import type { CueSelection } from '../show';

/** Whether GO has led to the selected cue, and nobody has clicked on a row since. */
export function isLedByGo({ lead }: CueSelection): boolean {
  return lead?.go !== undefined && !lead.isEnd;
}

/**
 * Whether a show is being played, so that the next GO isn't changed in passing. Between two of its
 * cues nothing may run, and GO has led to the next one all the same.
 */
export function isLive(selection: CueSelection, running: readonly unknown[]): boolean {
  return running.length > 0 || isLedByGo(selection);
}
