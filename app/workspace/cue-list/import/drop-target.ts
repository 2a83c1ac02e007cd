import {
  type Cue,
  type DropPlace,
  getGroupLastChildIndex,
  getParentGroupInfo,
  isGroupCue,
  type RowPlace,
} from '../../show-model';

/** Where files become cues. */
export interface MediaDropTarget extends RowPlace {
  /** Beside the row under the pointer, or in it. */
  place: DropPlace;
}

/** How much of a row, at its top and at its bottom, stands for a place beside it and not in it. */
const EDGE = 0.28;

/**
 * The place for files dropped on a cue's row; `y` is 0 at its top and 1 at its bottom. Right below
 * what a group holds, they go into that group, too.
 */
export function resolveDropTarget(cues: readonly Cue[], cue: Cue, y: number): MediaDropTarget {
  const row = cues.indexOf(cue);
  const below = getGroupLastChildIndex(cue, cues) + 1;
  if (isGroupCue(cue) && y >= EDGE && y <= 1 - EDGE) {
    return { row: below, group: cue, place: 'inside' };
  }
  const group = getParentGroupInfo(cue, cues);
  if (y > 1 - EDGE) return { row: below, group, place: 'after' };
  const above = cues[row - 1];
  const groupAbove = y < EDGE && above ? getParentGroupInfo(above, cues) : null;
  return { row, group: group ?? groupAbove, place: 'before' };
}
