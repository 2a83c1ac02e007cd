import type { Cue } from './cue';
import type { CueSelection } from './show';

export const NOTHING_SELECTED: CueSelection = { current: null, cues: [], anchor: null };

/** This cue alone, or nothing. */
export function selectOnly(cue: Cue | null | undefined): CueSelection {
  return cue ? { current: cue, cues: [cue], anchor: cue } : NOTHING_SELECTED;
}

/**
 * The selection after the rows changed. It stays on its cues; when the current one is gone, the
 * row that took its place is selected, or the last.
 */
export function keepSelection(
  selection: CueSelection,
  before: readonly Cue[],
  after: readonly Cue[],
): CueSelection {
  if (!selection.current || before === after) return selection;
  const rows = new Set(after);
  if (!rows.has(selection.current)) {
    return selectOnly(after[before.indexOf(selection.current)] ?? after.at(-1));
  }
  const { current, anchor } = selection;
  const cues = selection.cues.filter((cue) => rows.has(cue));
  if (cues.length === selection.cues.length && (!anchor || rows.has(anchor))) return selection;
  return { current, cues, anchor: anchor && rows.has(anchor) ? anchor : current };
}
