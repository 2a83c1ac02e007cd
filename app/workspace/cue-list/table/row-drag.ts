import type { Needs } from '../../services';
import { type Cue, type DropPlace, isGroupCue } from '../../show-model';
import type { TransferDrag } from '../tabs/transfer-drag';
import { createDropMark } from './drop-mark';

/** The row that an event happened in. */
export type RowAt = (event: Event) => { row: HTMLElement; cue: Cue } | null;

/** Lets the operator drag rows beside others and into groups. */
export function bindRowDrag(
  { show }: Needs<'show'>,
  transfer: TransferDrag,
  body: HTMLElement,
  rowAt: RowAt,
): void {
  const mark = createDropMark();
  let dragged: HTMLElement | null = null;

  function getDrop(event: DragEvent) {
    const moved = transfer.draggedCue(event);
    const at = rowAt(event);
    if (!moved || !at || at.cue === moved) return null;
    const { top, height } = at.row.getBoundingClientRect();
    return { moved, ...at, place: placeAt(at.cue, (event.clientY - top) / height) };
  }

  function end(): void {
    mark(null);
    dragged?.classList.remove('dragging-row');
    dragged = null;
    transfer.endCueListTransferDrag();
  }

  body.addEventListener('dragstart', (event) => {
    const at = rowAt(event);
    if (!at) return;
    dragged = at.row;
    dragged.classList.add('dragging-row');
    transfer.beginCueListTransferDrag(at.cue, event);
  });
  body.addEventListener('dragover', (event) => {
    const drop = getDrop(event);
    mark(drop);
    if (!drop) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
  });
  body.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!(relatedTarget instanceof Node && body.contains(relatedTarget))) mark(null);
  });
  body.addEventListener('drop', (event) => {
    const drop = getDrop(event);
    end();
    if (!drop) return;
    event.preventDefault();
    show.moveCueByDrag(drop.moved, drop.cue, drop.place);
  });
  body.addEventListener('dragend', end);
}

function placeAt(cue: Cue, y: number): DropPlace {
  if (isGroupCue(cue) && y > 0.25 && y < 0.75) return 'inside';
  return y < 0.5 ? 'before' : 'after';
}
