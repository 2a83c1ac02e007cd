import type { Cue } from '../cue/cue';
import { normalizeAndCompactGroupOrder } from '../groups/group-order';
import { getGroupLastChildIndex } from '../groups/group-tree';
import { getSeenRow } from '../next-go/next-go';
import { type DropPlace, moveRows } from './move-rows';
import { type RowPlace, withNewRows } from './new-rows';

/** Where the list shows that something lands: beside a row that isn't folded away, or in a group. */
export interface Landing {
  row: Cue;
  place: DropPlace;
}

/** Where a row lands that is dropped beside another or into a group. Null when it can't stand there. */
export function landingOfRow(
  cues: readonly Cue[],
  dragged: Cue,
  target: Cue,
  place: DropPlace,
): Landing | null {
  const move = moveRows(cues, dragged, target, place);
  if (!move) return null;
  if (place === 'inside') return { row: target, place };
  const landed = { ...dragged, ...move.link };
  return besideOthers(move.cues.with(move.cues.indexOf(dragged), landed), landed, place);
}

/** Where a new cue lands that is dropped there. */
export function landingOfNewCue(
  cues: readonly Cue[],
  cue: Cue,
  { place, ...at }: RowPlace & { place: DropPlace },
): Landing | null {
  if (place === 'inside') return at.group && { row: at.group, place };
  const { rows, placed } = withNewRows(cues, [cue], at);
  return placed[0] ? besideOthers(rows, placed[0], place) : null;
}

/** As it stands once the edit has brought the groups in order. */
function besideOthers(rows: readonly Cue[], landed: Cue, place: DropPlace): Landing | null {
  const { cues } = normalizeAndCompactGroupOrder(rows);
  const below = cues[getGroupLastChildIndex(landed, cues) + 1];
  if (place === 'before' && below) return { row: below, place };
  const above = cues[cues.indexOf(landed) - 1];
  return above ? { row: getSeenRow(above, cues), place: 'after' } : null;
}
