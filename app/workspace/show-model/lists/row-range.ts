import type { Cue } from '../cue/cue';

/** Rows of a list, `to` not among them. */
export interface RowRange {
  from: number;
  to: number;
}

type Rows = readonly Cue[];

/** The rows of `now` that aren't where they were, counted from both ends; null when all are. */
export function changedRange(before: Rows, now: Rows): RowRange | null {
  if (before === now) return null;
  let from = 0;
  while (from < now.length && now[from] === before[from]) from += 1;
  if (from === before.length && from === now.length) return null;
  let to = now.length;
  let end = before.length;
  while (to > from && end > from && now[to - 1] === before[end - 1]) {
    to -= 1;
    end -= 1;
  }
  return { from, to };
}

/** The range with the rest of every group at the top level that it touches. */
export function wholeGroups(rows: Rows, range: RowRange): RowRange {
  let { from, to } = range;
  do from -= 1;
  while (from > 0 && rows[from]?.level);
  while (rows[to]?.level) to += 1;
  return { from: Math.max(0, from), to };
}

/** Whether every group that these cues name is one of them. */
export function isClosed(cues: Rows): boolean {
  const ids = new Set(cues.map(({ id }) => id));
  return cues.every(({ parentId }) => parentId === undefined || ids.has(parentId));
}
