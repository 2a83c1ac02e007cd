import type { Cue, CueFields } from './cue';

/** Rows in their new order, with the fields that change in them. */
export interface ArrangedRows {
  cues: readonly Cue[];
  fields: ReadonlyMap<Cue, CueFields>;
}

/**
 * The normal form of a list. `edit` calls it for each list whose rows or links changed, so it takes
 * one pass and answers only fields that really change.
 */
export function normalizeAndCompactGroupOrder(cues: readonly Cue[]): ArrangedRows {
  return { cues, fields: new Map() };
}

/** What a list just loaded lacks of its links and levels, from the top down; moves no row. */
export function linkLoadedRows(_cues: readonly Cue[]): ReadonlyMap<Cue, CueFields> {
  return new Map();
}
