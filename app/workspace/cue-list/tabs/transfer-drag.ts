import type { Needs } from '../../services';
import type { Cue, CueList } from '../../show-model';
import { listOfTab, tabAt } from './list-tabs';

/** How long rows rest on a tab until its list is shown. */
const HOVER_MS = 500;

/** The type that marks a drag as one of cues, and not of files or texts. */
const CUES_TYPE = 'application/x-morvane-cues';

/** Rows on their way to another list. Within their own, the cue table moves them. */
export interface TransferDrag {
  /** The cue whose row the operator drags; null for any other drag. */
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
    const showList = () => show.edit({ unsaved: false }, (write) => write.visible(list));
    rest = { tab, cancel: clock.after(HOVER_MS, showList) };
  }

  function end(): void {
    restOn(null);
    drag = null;
  }

  /** Handles a drag over another list, so that its rows hear nothing of it. */
  function take(event: DragEvent) {
    const taken = current(event);
    const destination = listOfTab(services, tabAt(event)) ?? show.visible;
    if (!taken || !event.dataTransfer || destination === taken.source) return null;
    event.preventDefault();
    event.stopPropagation();
    const operation = event.ctrlKey ? 'copy' : 'move';
    event.dataTransfer.dropEffect = operation;
    return { ...taken, destination, operation } as const;
  }

  const inCapture = { capture: true };
  area.addEventListener('dragover', take, inCapture);
  area.addEventListener(
    'drop',
    (event) => {
      const taken = take(event);
      if (!taken) return;
      end();
      show.transferCues(taken.source, taken.destination, taken.cues, taken.operation);
    },
    inCapture,
  );
  document.addEventListener('dragenter', (event) => {
    const tab = tabAt(event);
    if (current(event)) restOn(listOfTab(services, tab) === drag?.source ? null : tab);
  });
  document.addEventListener('dragleave', (event) => {
    if (!event.relatedTarget) restOn(null);
  });
  // When another list is shown, the dragged row is gone and the drag ends without an event. The
  // pointer only moves again once it is over.
  document.addEventListener('pointermove', end);

  return {
    draggedCue: (event) => current(event)?.cue ?? null,

    beginCueListTransferDrag(cue, event) {
      const { visible: source } = show;
      const { cues } = source.selection;
      drag = { cue, cues: cues.includes(cue) ? cues : [cue], source };
      if (!event.dataTransfer) return;
      event.dataTransfer.effectAllowed = 'copyMove';
      event.dataTransfer.setData(CUES_TYPE, JSON.stringify({ sourceId: source.id }));
    },

    endCueListTransferDrag: end,
  };
}
