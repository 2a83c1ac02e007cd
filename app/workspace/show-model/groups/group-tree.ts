import type { Cue, CueFields } from '../cue/cue';
import { isGroupCue, isPlayableCue } from '../cue/cue-types';

/**
 * Which cues belong to which group. In the open show a cue names its group by `parentId` alone, and
 * `level` says how deep it stands; both are put right when a list is loaded and after each edit.
 */

/** The deepest level of any cue. */
export const MAX_GROUP_NESTING_LEVEL = 8;
/** The deepest level of a group that is put into another one. */
const MAX_GROUP_DEPTH = 4;

/** The cue's level. What a file holds may be no number, and then counts as 0. */
export function getCueLevel(cue: Cue): number {
  const level = Number(cue.level);
  return Number.isFinite(level) ? Math.max(0, level) : 0;
}

/**
 * Whether the cue stands in a group. Right once its list is in order; before, `linkLoadedRows`
 * reads what the file says.
 */
export function isInGroup(cue: Cue | undefined): cue is Cue & { readonly parentId: string } {
  return cue?.parentId !== undefined;
}

export function getParentGroupInfo(cue: Cue, cues: readonly Cue[]): Cue | null {
  if (!cue.parentId) return null;
  return cues.find((row) => row.id === cue.parentId && row !== cue && isGroupCue(row)) ?? null;
}

/** The group and all it holds, at any depth, in row order; a cue that is no group stands alone. */
export function getCueSubtreeEntries(cue: Cue, cues: readonly Cue[]): Cue[] {
  if (!isGroupCue(cue)) return [cue];
  const inside = new Set([cue.id]);
  return cues.filter((row) => {
    if (row !== cue && !inside.has(row.parentId ?? '')) return false;
    if (isGroupCue(row)) inside.add(row.id);
    return true;
  });
}

/** The last row of the group; the cue's own row when it holds none. */
export function getGroupLastChildIndex(cue: Cue, cues: readonly Cue[]): number {
  return cues.lastIndexOf(getCueSubtreeEntries(cue, cues).at(-1) ?? cue);
}

export function getDirectChildren(group: Cue, cues: readonly Cue[]): Cue[] {
  return cues.filter((cue) => cue.parentId === group.id && cue !== group);
}

/** The children that the group plays. */
export function getPlayableGroupChildren(group: Cue, cues: readonly Cue[]): Cue[] {
  return getDirectChildren(group, cues).filter(isPlayableCue);
}

/**
 * Whether the cue is a group in which nothing stands, or nothing that is switched on: GO plays
 * nothing.
 */
export function isEmptyGroup(cue: Cue, cues: readonly Cue[]): boolean {
  const isPlayed = (row: Cue) => row.parentId === cue.id && row !== cue && isPlayableCue(row);
  return isGroupCue(cue) && !cues.some(isPlayed);
}

/** The rows that a folded group hides. */
export function getCuesHiddenByCollapse(cues: readonly Cue[]): ReadonlySet<Cue> {
  const folded = new Set<string>();
  const hidden = new Set<Cue>();
  for (const cue of cues) {
    const inside = folded.has(cue.parentId ?? '');
    if (inside) hidden.add(cue);
    if (isGroupCue(cue) && (inside || cue.collapsed)) folded.add(cue.id);
  }
  return hidden;
}

/**
 * The folded groups among this one and those around it. Once they are unfolded, what it holds can
 * be seen.
 */
export function getFoldedGroups(group: Cue | null, cues: readonly Cue[]): Cue[] {
  const folded: Cue[] = [];
  for (let at = group; at; at = getParentGroupInfo(at, cues)) if (at.collapsed) folded.push(at);
  return folded;
}

/** What the cue stores to stand in the group; null when it can't, with all that it holds. */
export function assignCueToGroup(cue: Cue, group: Cue, cues: readonly Cue[]): CueFields | null {
  const subtree = getCueSubtreeEntries(cue, cues);
  if (!isGroupCue(group) || subtree.includes(group)) return null;
  const deeper = getCueLevel(group) + 1 - getCueLevel(cue);
  const tooDeep =
    deepestLevel(subtree) + deeper > MAX_GROUP_NESTING_LEVEL ||
    (isGroupCue(cue) && deepestLevel(subtree.filter(isGroupCue)) + deeper > MAX_GROUP_DEPTH);
  return tooDeep ? null : parentLink(group);
}

/** What a cue stores to stand in the group, or in none. Its level follows after the edit. */
export function parentLink(group: Cue | null): CueFields {
  return { parentId: group?.id };
}

export function deepestLevel(cues: readonly Cue[]): number {
  return cues.reduce((deepest, cue) => Math.max(deepest, getCueLevel(cue)), 0);
}
