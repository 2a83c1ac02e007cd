import type { Needs } from '../services';
import type { Cue, CueList } from '../show-model';
import { listOfTab, tabAt } from './list-tabs';

/** How long rows rest on a tab until its list is shown. */
const HOVER_MS = 500;

/** Marks a drag as one of cues, among those of files and texts. */
const CUES_TYPE = 'application/x-morvane-cues';

/** Rows on their way to another list. Within their own, the cue table moves them. */
export interface TransferDrag {
  /** The row that the operator took; null when the drag is none of rows. */
  draggedCue(event: DragEvent): Cue | null;
  /** Takes the selected rows along when the dragged one is among them. */
  beginCueListTransferDrag(cue: Cue, event: DragEvent): void;
  endCueListTransferDrag(): void;
}

/**
 * Lets rows be dropped on the tab of another list, or rest there until that list is shown and be
 * dropped anywhere on it.
 */
export function createTransferDrag(
  services: Needs<'show' | 'clock'>,
  area: HTMLElement,
): TransferDrag {
  const { show, clock } = services;
  let drag: { cue: Cue; cues: readonly Cue[]; source: CueList } | null = null;
  let rest: { tab: HTMLElement; cancel: () => void } | null = null;

  // The end of a drag isn't told when its row went with a change of the list.
  const current = ({ dataTransfer }: DragEvent) =>
    dataTransfer?.types.includes(CUES_TYPE) ? drag : null;

  function restOn(tab: HTMLElement | null): void {
    if (rest?.tab === tab) return;
    rest?.cancel();
    rest?.tab.removeAttribute('data-transfer-target');
    rest = null;
    const list = listOfTab(services, tab);
    if (!tab || !list) return;
    tab.setAttribute('data-transfer-target', '');
    const showList = () => show.edit({ unsaved: false }, (write) => write.active(list));
    rest = { tab, cancel: clock.after(HOVER_MS, showList) };
  }

  function end(): void {
    restOn(null);
    drag = null;
  }

  /** Takes the event from the rows when the drop would go to another list. */
  function take(event: DragEvent): { destination: CueList; operation: 'move' | 'copy' } | null {
    const destination = listOfTab(services, tabAt(event)) ?? show.active;
    if (!event.dataTransfer || !drag || destination === drag.source) return null;
    event.preventDefault();
    event.stopPropagation();
    const operation = event.ctrlKey ? 'copy' : 'move';
    event.dataTransfer.dropEffect = operation;
    return { destination, operation };
  }

  document.addEventListener(
    'dragenter',
    (event) => {
      const tab = tabAt(event);
      if (current(event)) restOn(listOfTab(services, tab) === drag?.source ? null : tab);
    },
    true,
  );
  document.addEventListener(
    'dragleave',
    (event) => {
      if (!event.relatedTarget) restOn(null);
    },
    true,
  );
  area.addEventListener(
    'dragover',
    (event) => {
      if (current(event)) take(event);
    },
    true,
  );
  area.addEventListener(
    'drop',
    (event) => {
      const dropped = current(event);
      const taken = dropped && take(event);
      if (!taken) return;
      end();
      show.transferCues(dropped.source, taken.destination, dropped.cues, taken.operation);
    },
    true,
  );

  return {
    draggedCue: (event) => current(event)?.cue ?? null,

    beginCueListTransferDrag(cue, event) {
      const { active: source } = show;
      const { cues } = source.selection;
      drag = { cue, cues: cues.includes(cue) ? cues : [cue], source };
      if (!event.dataTransfer) return;
      event.dataTransfer.effectAllowed = 'copyMove';
      event.dataTransfer.setData(CUES_TYPE, JSON.stringify({ sourceId: source.id }));
    },

    endCueListTransferDrag: end,
  };
}
