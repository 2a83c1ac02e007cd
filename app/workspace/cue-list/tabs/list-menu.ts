import { html } from 'lit-html';
import { openPopupMenu } from '../../../page/popup-menu';
import type { Needs } from '../../services';
import type { CueList } from '../../show-model';

/** Opens a menu at a list's tab with what can be done with the list. */
export function openListMenu(
  { show }: Needs<'show'>,
  event: MouseEvent,
  list: CueList,
  rename: () => void,
): void {
  const tab = show.lists.indexOf(list);
  // In Arabic the first tab stands on the right.
  const left = document.documentElement.dir === 'rtl' ? 1 : -1;
  const command = (label: string, run: () => void, isOff = false) =>
    html`<button type="button" ?disabled=${isOff} @click=${run}>${label}</button>`;
  const move = (label: string, by: 1 | -1) =>
    command(label, () => show.moveCueList(list, by), !show.lists[tab + by]);
  openPopupMenu(
    event,
    html`
      ${command('Rename', rename)}
      ${command('Duplicate', () => show.duplicateCueList(list))}
      <hr />
      ${move('Move Left', left)}
      ${move('Move Right', left === 1 ? -1 : 1)}
      <hr />
      ${command('Delete Cuelist', () => show.deleteCueList(list), show.lists.length === 1)}
    `,
  );
}
