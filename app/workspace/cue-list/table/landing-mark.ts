import { createDropMark } from '../../../page/drop-mark';
import { findElement } from '../../../page/find-element';
import type { Cue, Landing } from '../../show-model';

/** The row of a cue that can be seen, or could be if the list were scrolled there. */
export type RowOf = (cue: Cue) => HTMLElement | undefined;

/** Shows where something will land, or at which edge of the list it goes out of sight. */
export function createLandingMark(rowOf: RowOf): (landing: Landing | null) => void {
  const mark = createDropMark();
  const head = findElement('cueTableHead');
  const list = findElement('cueTableScroll');
  return (landing) => {
    const row = landing && rowOf(landing.row);
    if (!row) return mark(null);
    const { place } = landing;
    const { top, bottom } = row.getBoundingClientRect();
    const line = place === 'before' ? top : bottom;
    const isBelow = line > list.getBoundingClientRect().bottom;
    const isAbove = line < head.getBoundingClientRect().bottom;
    const edge = isBelow ? list : isAbove ? head : null;
    mark(edge && place !== 'inside' ? { row: edge, place: 'after' } : { row, place });
  };
}
