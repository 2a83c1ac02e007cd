import type { Cue, CueFields } from '../cue/cue';
import { isPlayableCue } from '../cue/cue-types';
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
import type { CueList } from '../show';
import { isLive } from './live';
import { getGoCue, getNextPlayableCue } from './next-cue';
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

/**
 * Whether a drag selects the dragged cue, so that GO plays it next. While the show is live, it never
 * does. Otherwise it does in Edit mode, and in Show mode when the cue now comes right before the next.
 */
export function isSelectedByDrag(
  drag: MovedRows,
  list: Pick<CueList, 'cues' | 'selection'>,
  running: readonly unknown[],
  canEdit: boolean,
): boolean {
  if (isLive(list.selection, running)) return false;
  return canEdit || comesRightBefore(drag, getGoCue(list));
}

/** Whether nothing that can play stands between them, and no edge of a group. */
function comesRightBefore({ cues, moved, link }: MovedRows, next: Cue | null): boolean {
  const [dragged] = moved;
  const last = moved.at(-1);
  if (!dragged || !last || !next || !isPlayableCue(dragged)) return false;
  const playableFrom = (row: number) => getNextPlayableCue(cues, row);
  const isNear = playableFrom(cues.indexOf(last) + 1) === playableFrom(cues.indexOf(next));
  return isNear && link.parentId === next.parentId;
}

function linkBeside(block: readonly Cue[], target: Cue, cues: readonly Cue[]): CueFields | null {
  const [dragged] = block;
  if (!dragged) return null;
  const deepest = deepestLevel(block) - getCueLevel(dragged) + getCueLevel(target);
  return deepest > MAX_GROUP_NESTING_LEVEL ? null : parentLink(getParentGroupInfo(target, cues));
}
