import type { Cue, CueFields } from '../cue/cue';
import {
  assignCueToGroup,
  deepestLevel,
  getCueLevel,
  getCueSubtreeEntries,
  getGroupLastChildIndex,
  getParentGroupInfo,
  MAX_GROUP_NESTING_LEVEL,
  parentLink,
} from '../groups/group-tree';
import { changedRange } from './row-range';

export type DropPlace = 'before' | 'after' | 'inside';

/** The rows after a drag. */
export interface MovedRows {
  cues: readonly Cue[];
  /** The dragged cue with all that it holds; nothing when it was dropped where it stood. */
  moved: readonly Cue[];
  /** What the dragged cue stores to stand there. */
  link: CueFields;
}

/**
 * The rows after a cue, with all that it holds, was dropped beside another or into a group. Null when
 * it can't stand there.
 */
export function moveRows(
  cues: readonly Cue[],
  dragged: Cue,
  target: Cue,
  place: DropPlace,
): MovedRows | null {
  if (!cues.includes(dragged) || !cues.includes(target)) return null;
  const block = getCueSubtreeEntries(dragged, cues);
  if (block.includes(target)) return null;
  const link =
    place === 'inside' ? assignCueToGroup(dragged, target, cues) : linkBeside(block, target, cues);
  if (!link) return null;

  const moving = new Set(block);
  const staying = cues.filter((cue) => !moving.has(cue));
  const row =
    place === 'before' ? staying.indexOf(target) : getGroupLastChildIndex(target, staying) + 1;
  const after = staying.toSpliced(row, 0, ...block);
  const isPutBack = !changedRange(cues, after) && link.parentId === dragged.parentId;
  return { cues: after, moved: isPutBack ? [] : block, link };
}

function linkBeside(block: readonly Cue[], target: Cue, cues: readonly Cue[]): CueFields | null {
  const [dragged] = block;
  if (!dragged) return null;
  const deepest = deepestLevel(block) - getCueLevel(dragged) + getCueLevel(target);
  return deepest > MAX_GROUP_NESTING_LEVEL ? null : parentLink(getParentGroupInfo(target, cues));
}
