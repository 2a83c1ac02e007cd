import type { Needs } from '../../services';

const OCCUPIED = '.cue-row, button, input, select, textarea, a, #emptyImportCard';

/** A click where the cue list is empty selects nothing. */
export function setupCueListEmptySelectionClear({ cueList }: Needs<'cueList'>): void {
  const area = document.querySelector('.cue-list-area');
  area?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && !target.closest(OCCUPIED)) cueList.selectCue(null);
  });
}
