import type { Cue, CueFields } from '../cue/cue';
import { isGroupCue } from '../cue/cue-types';
import { getCueLevel, MAX_GROUP_NESTING_LEVEL } from './group-tree';

/** Rows in their new order, with the fields that change in them. */
export interface ArrangedRows {
  cues: readonly Cue[];
  fields: ReadonlyMap<Cue, CueFields>;
}

/**
 * Brings the rows of a list in order: each group is followed by what it holds, plain cues first,
 * then the groups. `edit` calls it for each list whose rows or links changed, so it goes through
 * the list only once and answers only fields that really change.
 */
export function normalizeAndCompactGroupOrder(cues: readonly Cue[]): ArrangedRows {
  return arrange(cues, linkedGroups(cues));
}

/** The links and levels that the rows of a loaded list lack. No row moves. */
export function linkLoadedRows(cues: readonly Cue[]): ReadonlyMap<Cue, CueFields> {
  const groups = linkedGroups(cues);
  // The oldest shows have levels alone: a row belongs to the group above it that is one level less.
  const open: { row: number; level: number }[] = [];
  for (const [row, cue] of cues.entries()) {
    const level = getCueLevel(cue);
    while (open.length > 0 && (open.at(-1)?.level ?? 0) >= level) open.pop();
    const above = open.at(-1);
    if (above?.level === level - 1 && !hasAnyGroupParent(cue)) groups[row] = above.row;
    if (isGroupCue(cue)) open.push({ row, level });
  }
  return arrange(cues, groups).fields;
}

/**
 * For each row the number of its group's row, NONE at the top level. Plain numbers, since each edit
 * goes through them.
 */
type GroupRows = number[];

const NONE = -1;

/** Finds each cue's group: by the id that the cue names, else by the number, else by the row. */
function linkedGroups(cues: readonly Cue[]): GroupRows {
  const byId = new Map<string, number>();
  for (const [row, cue] of cues.entries()) {
    if (isGroupCue(cue) && !byId.has(cue.id)) byId.set(cue.id, row);
  }
  return cues.map((cue, row) => {
    if (!hasAnyGroupParent(cue)) return NONE;
    const named = byId.get(cue.parentId?.trim() ?? '');
    if (named !== undefined && named !== row) return named;
    const number = cue.parentNumber?.trim();
    const numbered = cues.findIndex(
      (group) => isGroupCue(group) && group !== cue && group.number.trim() === number,
    );
    if (numbered !== NONE) return numbered;
    const { parentIndex = NONE } = cue;
    const placed = cues[parentIndex];
    return placed && placed !== cue && isGroupCue(placed) ? parentIndex : NONE;
  });
}

/** When groups hold each other in a circle, takes the first of them out. */
function cutCycles(groups: GroupRows): void {
  const seenFrom: number[] = groups.map(() => NONE);
  for (let start = 0; start < groups.length; start += 1) {
    let row = start;
    while (row !== NONE && seenFrom[row] === NONE) {
      seenFrom[row] = start;
      row = groups[row] ?? NONE;
    }
    if (row === NONE || seenFrom[row] !== start) continue;
    let first = row;
    for (let next = groups[row]; next !== undefined && next !== row; next = groups[next]) {
      first = Math.min(first, next);
    }
    groups[first] = NONE;
  }
}

function arrange(cues: readonly Cue[], groups: GroupRows): ArrangedRows {
  cutCycles(groups);
  // Each row leads to its first plain child, its first group, and the next of its own kind.
  const plain: number[] = cues.map(() => NONE);
  const nested = [...plain];
  const next = [...plain];
  let top = NONE;
  for (let row = cues.length - 1; row >= 0; row -= 1) {
    const group = groups[row] ?? NONE;
    const cue = cues[row];
    if (group === NONE) {
      next[row] = top;
      top = row;
    } else {
      const siblings = cue && isGroupCue(cue) ? nested : plain;
      next[row] = siblings[group] ?? NONE;
      siblings[group] = row;
    }
  }

  const arranged: Cue[] = [];
  const fields = new Map<Cue, CueFields>();
  const levels = [...plain];
  const waiting = [top];
  for (let row = waiting.pop(); row !== undefined; row = waiting.pop()) {
    const cue = cues[row];
    if (!cue) continue;
    const group = groups[row] ?? NONE;
    const level = Math.min(MAX_GROUP_NESTING_LEVEL, (levels[group] ?? NONE) + 1);
    levels[row] = level;
    arranged.push(cue);
    waiting.push(next[row] ?? NONE, nested[row] ?? NONE, plain[row] ?? NONE);
    const changes = changedLink(cue, cues[group], level);
    if (changes) fields.set(cue, changes);
  }
  return { cues: arranged, fields };
}

function changedLink(cue: Cue, group: Cue | undefined, level: number): CueFields | null {
  const isRight =
    cue.parentId === group?.id &&
    cue.parentNumber === undefined &&
    cue.parentIndex === undefined &&
    (cue.level ?? 0) === level;
  if (isRight) return null;
  return { parentId: group?.id, parentNumber: undefined, parentIndex: undefined, level };
}

function hasAnyGroupParent(cue: Cue): boolean {
  return (
    cue.parentId !== undefined || cue.parentNumber !== undefined || cue.parentIndex !== undefined
  );
}
