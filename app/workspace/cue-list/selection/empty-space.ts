import type { Needs } from '../../services';
import { isLive } from '../../show-model';

const OCCUPIED =
  '.cue-list-bar, .cue-table-head, .cue-row, button, input, select, textarea, a, #emptyImportCard';

/**
 * A click where the cue list is empty selects nothing. In a show it leaves the next GO alone: it only
 * gives the keys back to the window.
 */
export function setupCueListEmptySelectionClear({
  cueList,
  show,
  playback,
  workspaceWindow,
}: Needs<'cueList' | 'show' | 'playback' | 'workspaceWindow'>): void {
  const area = document.querySelector('.cue-list-area');
  const isEmpty = ({ target }: Event) => target instanceof Element && !target.closest(OCCUPIED);
  // Whether the press began there. When a press on one row is let go on another, the browser
  // reports a click on the area around both.
  let beganInEmptySpace = false;
  area?.addEventListener('pointerdown', (event) => {
    beganInEmptySpace = isEmpty(event);
  });
  area?.addEventListener('click', (event) => {
    const isPlayed =
      !workspaceWindow.canEditWorkspace() || isLive(show.visible.selection, playback.activeCues());
    if (beganInEmptySpace && isEmpty(event) && !isPlayed) cueList.selectCue(null);
  });
}
