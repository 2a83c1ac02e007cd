import { html } from 'lit-html';
import { openPopupMenu } from '../../../page/popup-menu';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';

/**
 * Opens a menu that moves or copies the selected cues to another list, if there is one. A cue that
 * isn't selected is selected first.
 */
export function showCueTransferContextMenu(
  { show, cueList }: Needs<'show' | 'cueList'>,
  event: MouseEvent,
  cue: Cue,
): void {
  if (show.lists.length === 1) return;
  if (!show.visible.selection.cues.includes(cue)) cueList.selectCue(cue);
  const source = show.visible;
  const { cues } = source.selection;
  const lists = (operation: 'move' | 'copy') =>
    show.lists
      .filter((list) => list !== source)
      .map(
        (list) =>
          html`<button
            type="button"
            data-i18n-ignore
            @click=${() => show.transferCues(source, list, cues, operation)}
          >${list.name}</button>`,
      );
  openPopupMenu(
    event,
    html`
      <h2>Move to Cuelist</h2>
      ${lists('move')}
      <hr />
      <h2>Copy to Cuelist</h2>
      ${lists('copy')}
    `,
  );
}
