import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { CueListView } from '..';

/** The place in the status bar that says whether the show is saved. */
export interface SaveState
  extends Pick<CueListView, 'showSaveState' | 'setTemporaryStatusMessage'> {
  startSaveState(): void;
}

export function createSaveState(services: Needs<'show' | 'clock'>): SaveState {
  let cancel: (() => void) | null = null;

  function write(text: string, mark: 'saved' | 'unsaved' | 'drag-status'): void {
    cancel?.();
    cancel = null;
    const place = findElement('statusSaveState');
    place.textContent = text;
    place.className = mark;
  }

  function showSaveState(): void {
    if (services.show.file.saved) write('✓ Saved', 'saved');
    else write('● Unsaved', 'unsaved');
  }

  return {
    startSaveState() {
      services.show.onChange((changes) => {
        if (!cancel && changes.some(({ what }) => what === 'file')) showSaveState();
      });
      showSaveState();
    },
    showSaveState,
    setTemporaryStatusMessage(message, ms) {
      write(message, 'drag-status');
      if (ms) cancel = services.clock.after(ms, showSaveState);
    },
  };
}
