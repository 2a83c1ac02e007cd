import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { WorkspaceWindow } from '..';

/** The place in the status bar that says whether the show is saved. */
export interface SaveState
  extends Pick<WorkspaceWindow, 'showSaveState' | 'setTemporaryStatusMessage' | 'showWork'> {
  startSaveState(): void;
}

export function createSaveState(services: Needs<'show' | 'clock'>): SaveState {
  let message: { outlastsEdits: boolean; stopWaiting(): void } | null = null;
  /** What goes on, the latest last. */
  let works: readonly { text: string }[] = [];

  function write(text: string, mark: 'saved' | 'unsaved' | 'drag-status'): void {
    message?.stopWaiting();
    message = null;
    const place = findElement('statusSaveState');
    place.textContent = text;
    place.className = mark;
  }

  function showSaveState(): void {
    const work = works.at(-1);
    if (work) write(work.text, 'drag-status');
    else if (services.show.file.saved) write('✓ Saved', 'saved');
    else write('● Unsaved', 'unsaved');
  }

  return {
    startSaveState() {
      services.show.onChange((changes) => {
        if (!message?.outlastsEdits && changes.some(({ what }) => what === 'file')) showSaveState();
      });
      showSaveState();
    },
    showSaveState,
    showWork(text) {
      const work = { text };
      works = [...works, work];
      showSaveState();
      return () => {
        works = works.filter((one) => one !== work);
        showSaveState();
      };
    },
    setTemporaryStatusMessage(text, ms) {
      write(text, 'drag-status');
      const stopWaiting = ms ? services.clock.after(ms, showSaveState) : () => {};
      const own = { outlastsEdits: ms !== undefined, stopWaiting };
      message = own;
      return () => {
        if (message === own) showSaveState();
      };
    },
  };
}
