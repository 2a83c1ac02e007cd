import { openOverlay } from '../page/overlays';
import { turnFromText } from '../page/text-field';
import type { OwnWorkingCopy } from './working-copy';

/**
 * Answers the close button of the window: changes that weren't applied are dropped only when the
 * operator says so.
 */
export function createCloseRequest(
  copy: Pick<OwnWorkingCopy, 'isEdited'>,
  close: () => void,
): () => Promise<void> {
  let isAsking = false;
  return async () => {
    if (isAsking) return;
    // A name that is being written is a change, too.
    turnFromText();
    isAsking = copy.isEdited();
    if (!isAsking || (await askToDrop())) close();
    isAsking = false;
  };
}

function askToDrop(): Promise<boolean> {
  return openOverlay({
    variant: 'warning',
    title: 'Close Settings',
    message: 'Close the settings without applying your changes?',
    buttons: [
      { text: 'Cancel', answer: false },
      { text: 'Close Settings', answer: true },
    ],
    dismissed: false,
    // A blank that is meant as GO drops nothing.
    focus: 'first',
    staysBehindFilms: true,
  });
}
