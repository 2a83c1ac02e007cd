import type { Cue } from '../cue/cue';
import { isInGroup } from '../groups/group-tree';

/** The rows of a list from `from` up to, but without, `to`. */
export interface RowRange {
  from: number;
  to: number;
}

type Rows = readonly Cue[];

/**
 * The part of `now` that differs from `before`: both begin and end with the same rows around it.
 * Null when they are the same.
 */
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

/** The rows of `now` that didn't stand there `before`. */
export function addedRows(before: Rows, now: Rows): Cue[] {
  const range = changedRange(before, now);
  if (!range) return [];
  const { from, to } = range;
  const replaced = new Set(before.slice(from, before.length - (now.length - to)));
  return now.slice(from, to).filter((cue) => !replaced.has(cue));
}

/** The range, made longer until no group of the top level is cut in two. */
export function wholeGroups(rows: Rows, range: RowRange): RowRange {
  let { from, to } = range;
  do from -= 1;
  while (from > 0 && isInGroup(rows[from]));
  while (isInGroup(rows[to])) to += 1;
  return { from: Math.max(0, from), to };
}

/** Whether each of these cues has its group among them, if it has one. */
export function isClosed(cues: Rows): boolean {
  const ids = new Set(cues.map(({ id }) => id));
  return cues.every((cue) => !isInGroup(cue) || ids.has(cue.parentId));
}
