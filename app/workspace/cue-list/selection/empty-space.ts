import type { Needs } from '../../services';

const OCCUPIED =
  '.cue-list-bar, .cue-table-head, .cue-row, button, input, select, textarea, a, #emptyImportCard';

/** A click where the cue list is empty selects nothing. */
export function setupCueListEmptySelectionClear({ cueList }: Needs<'cueList'>): void {
  const area = document.querySelector('.cue-list-area');
  const isEmpty = ({ target }: Event) => target instanceof Element && !target.closest(OCCUPIED);
  // Whether the press began there. When a press on one row is let go on another, the browser
  // reports a click on the area around both.
  let beganInEmptySpace = false;
  area?.addEventListener('pointerdown', (event) => {
    beganInEmptySpace = isEmpty(event);
  });
  area?.addEventListener('click', (event) => {
    if (beganInEmptySpace && isEmpty(event)) cueList.selectCue(null);
  });
}
