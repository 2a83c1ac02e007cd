import type { Cue } from '../cue/cue';
import { isGroupCue } from '../cue/cue-types';
import {
  assignCueToGroup,
  getFoldedGroups,
  getGroupLastChildIndex,
  getParentGroupInfo,
} from '../groups/group-tree';
import type { CueList, ShowWriter } from '../show';
import { isLedByGo, isLeftToGo } from './live';
import { selectOnly } from './selection';

/** Where cues come that are new in a list, and what is selected then. */

export interface RowPlace {
  /** The row that the first of the new cues takes. */
  row: number;
  /** The group into which they go. */
  group: Cue | null;
}

export function atTheEnd(cues: readonly Cue[]): RowPlace {
  return { row: cues.length, group: null };
}

/**
 * A new cue comes below the selected row, or right above it when GO has led there: then it is the next.
 * At the end of the list it comes behind what GO has reached. `isBefore` names new cues that keep their
 * place before this one. Beside a child of a group it is the next child. Below a group it stands
 * outside, and so does a new group.
 */
export function placeOfNewCue(
  { cues, selection }: CueList,
  cue: Cue,
  isBefore: (row: Cue) => boolean,
): RowPlace {
  const { current, lead } = selection;
  const beside = (lead?.isEnd && lead.reached) || current;
  if (!beside) return atTheEnd(cues);
  const parent = getParentGroupInfo(beside, cues);
  // A group that was folded over what GO has reached stands above that, and what comes there is over.
  const isBehind = !lead?.reached || cues.indexOf(lead.reached) < cues.indexOf(beside);
  const isAbove = isLedByGo(selection) && isBehind && !(parent && isGroupCue(cue));
  const isOutside = isGroupCue(cue) || (isGroupCue(beside) && !isAbove);
  const from = isAbove ? cues.indexOf(beside) : getGroupLastChildIndex(beside, cues) + 1;
  const count = cues.slice(from).findIndex((row) => !isBefore(row));
  return { row: count < 0 ? cues.length : from + count, group: isOutside ? null : parent };
}

/** Puts new cues there, and answers them as they stand in the list. */
export function insertRows(
  write: ShowWriter,
  list: CueList,
  cues: readonly Cue[],
  { row, group }: RowPlace,
): readonly Cue[] {
  const placed = group
    ? cues.map((cue) => ({ ...cue, ...assignCueToGroup(cue, group, list.cues) }))
    : cues;
  for (const folded of getFoldedGroups(group, list.cues)) write.cue(folded, { collapsed: false });
  write.rows(list, list.cues.toSpliced(row, 0, ...placed));
  return placed;
}

/**
 * Selects what has just come into the list. Where a show is played, the next GO stays what it is,
 * unless the new rows come before it. `isPlayed`: it is played in this list.
 */
export function selectNewRows(
  write: ShowWriter,
  list: CueList,
  cues: readonly Cue[],
  isPlayed = false,
): void {
  if (isPlayed || isLeftToGo(list.selection)) return;
  write.selection(list, { ...selectOnly(cues[0]), cues });
}
