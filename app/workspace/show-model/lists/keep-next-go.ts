import type { Cue } from '../cue/cue';
import { getCueLevel } from '../groups/group-tree';
import type { CueSelection, Lead } from '../show';
import {
  getFollowers,
  getLeadingCue,
  getNextCueBehind,
  getNextManualGoCue,
  getNextPlayableCue,
} from './next-cue';
import { selectOnly } from './selection';

/** Keeps the selection on what GO plays next, while rows come and go. */

export interface ChangedRows {
  before: readonly Cue[];
  after: readonly Cue[];
  /** False of what is deleted or dragged away. */
  stays: (cue: Cue) => boolean;
  /** The running cues that others may follow. */
  running: readonly Cue[];
}

/**
 * When the next GO goes away, the cue that stood behind it takes its place, or the one that leads
 * there by following. A dragged cue stays the next GO where nothing else comes first.
 */
export function keepNextGo(selection: CueSelection, change: ChangedRows): CueSelection {
  const { before, after, stays } = change;
  const { current } = selection;
  const lead = selection.lead && keepLead(selection.lead, change);
  const kept = lead === selection.lead ? selection : { ...selection, lead };
  if (!current || stays(current)) return kept;

  const row = before.slice(before.indexOf(current)).find(stays);
  const next = row && getNextPlayableCue(after, after.indexOf(row));
  if (after.includes(current)) {
    if (!next || !stays(next)) return kept;
  } else if (!next) {
    const isEnd = lead && !getNextCueBehind(lead.reached, after);
    return selectOnly(row ?? after.at(-1), isEnd ? { ...lead, isEnd } : lead);
  } else if (lead?.go === undefined) {
    // Whoever deletes a cue that they have clicked on goes on in the next row, whatever that is.
    return selectOnly(row, lead);
  }
  return selectOnly(lead ? getLeadingCue(next, after, lead.reached) : next, lead);
}

/** At the end of the list, what has come there since is the next GO, unless it starts by itself. */
export function leaveEnd(
  selection: CueSelection,
  rows: readonly Cue[],
  running: readonly Cue[],
): CueSelection {
  const { lead } = selection;
  if (!lead?.isEnd) return selection;
  const { go, reached } = lead;
  const goesOn = running.some((cue) => leadsTo(cue, reached, rows));
  const next = (goesOn ? getNextManualGoCue : getNextCueBehind)(reached, rows);
  return next ? selectOnly(next, { go, reached }) : selection;
}

/**
 * When the last cue goes away that GO has led to, GO has still come by the one above, or the group
 * that stands there. So it is when the running cue goes away that was to lead there.
 */
function keepLead(lead: Lead, { before, after, stays, running }: ChangedRows): Lead | undefined {
  const { reached, isEnd } = lead;
  const ledThere = (cue: Cue) => leadsTo(cue, reached, before) && !leadsTo(cue, reached, after);
  const gone = running.find((cue) => !stays(cue) && ledThere(cue)) ?? reached;
  if (gone === reached) {
    if (stays(reached)) return lead;
    // Dragged to a place that nothing stands behind, the last cue stays the last one.
    if (isEnd && after.includes(reached) && !getNextCueBehind(reached, after)) return lead;
  }
  const level = getCueLevel(gone);
  const rows = before.slice(0, before.indexOf(gone));
  const above = rows.findLast((cue) => stays(cue) && getCueLevel(cue) <= level);
  return above && { ...lead, reached: above };
}

/** Whether the last cue is this one, or starts by itself some time after it. */
function leadsTo(cue: Cue, last: Cue, rows: readonly Cue[]): boolean {
  return cue === last || getFollowers(cue, rows).includes(last);
}
