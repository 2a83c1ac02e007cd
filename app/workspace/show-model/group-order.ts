import type { Cue, CueFields } from './cue';
import { isGroupCue } from './cue-types';
import { getCueLevel, MAX_GROUP_NESTING_LEVEL } from './group-tree';

/** Rows in their new order, with the fields that change in them. */
export interface ArrangedRows {
  cues: readonly Cue[];
  fields: ReadonlyMap<Cue, CueFields>;
}

/**
 * The normal form of a list: each group is followed by what it holds, plain cues first, then the
 * groups. `edit` calls it for each list whose rows or links changed, so it takes one pass and
 * answers only fields that really change.
 */
export function normalizeAndCompactGroupOrder(cues: readonly Cue[]): ArrangedRows {
  const groups = cutCycles(cues, linkedGroups(cues));
  return { cues: arrange(cues, groups), fields: changedLinks(cues, groups) };
}

/** What a list just loaded lacks of its links and levels, from the top down; moves no row. */
export function linkLoadedRows(cues: readonly Cue[]): ReadonlyMap<Cue, CueFields> {
  const groups = linkedGroups(cues);
  // The oldest shows have levels alone: a row belongs to the group above it that is one level less.
  const open: { cue: Cue; level: number }[] = [];
  for (const cue of cues) {
    const level = getCueLevel(cue);
    while (open.length > 0 && (open.at(-1)?.level ?? 0) >= level) open.pop();
    const above = open.at(-1);
    if (above?.level === level - 1 && !hasAnyGroupParent(cue)) groups.set(cue, above.cue);
    if (isGroupCue(cue)) open.push({ cue, level });
  }
  return changedLinks(cues, cutCycles(cues, groups));
}

/** The group of each cue that names one, by its id, else its number, else its row. */
function linkedGroups(cues: readonly Cue[]): Map<Cue, Cue> {
  const byId = new Map<string, Cue[]>();
  const byNumber = new Map<string, Cue[]>();
  for (const cue of cues) {
    if (!isGroupCue(cue)) continue;
    push(byId, text(cue.id), cue);
    push(byNumber, text(cue.number), cue);
  }
  const groups = new Map<Cue, Cue>();
  for (const cue of cues) {
    if (!hasAnyGroupParent(cue)) continue;
    const other = (group: Cue) => group !== cue;
    const id = text(cue.parentId);
    const row = cue.parentIndex === undefined ? undefined : cues[cue.parentIndex];
    const group =
      (id === '' ? undefined : byId.get(id)?.find(other)) ??
      (cue.parentNumber == null ? undefined : byNumber.get(text(cue.parentNumber))?.find(other)) ??
      (row && row !== cue && isGroupCue(row) ? row : undefined);
    if (group) groups.set(cue, group);
  }
  return groups;
}

/** Groups that hold each other: the first of them in the list comes out. */
function cutCycles(cues: readonly Cue[], groups: Map<Cue, Cue>): Map<Cue, Cue> {
  const seenFrom = new Map<Cue, Cue>();
  for (const start of cues) {
    let cue: Cue | undefined = start;
    while (cue && !seenFrom.has(cue)) {
      seenFrom.set(cue, start);
      cue = groups.get(cue);
    }
    if (!cue || seenFrom.get(cue) !== start) continue;
    const cycle = new Set<Cue>();
    for (; cue && !cycle.has(cue); cue = groups.get(cue)) cycle.add(cue);
    const first = cues.find((row) => cycle.has(row));
    if (first) groups.delete(first);
  }
  return groups;
}

function arrange(cues: readonly Cue[], groups: ReadonlyMap<Cue, Cue>): Cue[] {
  const plain = new Map<Cue | undefined, Cue[]>();
  const nested = new Map<Cue | undefined, Cue[]>();
  for (const cue of cues) {
    const group = groups.get(cue);
    push(group && isGroupCue(cue) ? nested : plain, group, cue);
  }
  const arranged: Cue[] = [];
  const waiting = (plain.get(undefined) ?? []).reverse();
  for (let cue = waiting.pop(); cue; cue = waiting.pop()) {
    arranged.push(cue);
    waiting.push(...(nested.get(cue) ?? []).reverse(), ...(plain.get(cue) ?? []).reverse());
  }
  return arranged;
}

function changedLinks(
  cues: readonly Cue[],
  groups: ReadonlyMap<Cue, Cue>,
): ReadonlyMap<Cue, CueFields> {
  const changes = new Map<Cue, CueFields>();
  for (const cue of cues) {
    const group = groups.get(cue);
    let level = 0;
    for (let up = group; up && level < MAX_GROUP_NESTING_LEVEL; up = groups.get(up)) level += 1;
    const isRight =
      cue.parentId === group?.id &&
      cue.parentNumber === group?.number &&
      cue.parentIndex === undefined &&
      (cue.level ?? 0) === level;
    if (isRight) continue;
    changes.set(cue, {
      parentId: group?.id,
      parentNumber: group?.number,
      parentIndex: undefined,
      level,
    });
  }
  return changes;
}

function hasAnyGroupParent(cue: Cue): boolean {
  return (
    cue.parentId !== undefined || cue.parentNumber !== undefined || cue.parentIndex !== undefined
  );
}

/** Ids and numbers of older shows may be no texts. */
function text(value: unknown): string {
  return String(value ?? '').trim();
}

function push<Key>(lists: Map<Key, Cue[]>, key: Key, cue: Cue): void {
  const list = lists.get(key);
  if (list) list.push(cue);
  else lists.set(key, [cue]);
}
