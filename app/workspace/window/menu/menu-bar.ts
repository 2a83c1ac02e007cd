import { findElement } from '../../../page/find-element';
import { closeByEscape } from '../../../page/popup-menu';
import type { Needs } from '../../services';

const NAMES = ['customFileMenu', 'customEditMenu', 'customViewMenu'] as const;

interface Menu {
  button: HTMLElement;
  items: HTMLElement;
}

/**
 * Opens the menus at the top, one at a time, and runs what is chosen there. The pointer leaves the
 * focus where it is, so the Edit menu acts on the text that is being written.
 */
export function bindMenuBar({
  settings,
  workspaceWindow,
}: Needs<'settings' | 'workspaceWindow'>): void {
  const menus = NAMES.map(
    (id): Menu => ({ items: findElement(id), button: findElement(`${id}Btn`) }),
  );
  const [undoKey, redoKey] = [findElement('menuUndoKey'), findElement('menuRedoKey')];
  const isOpen = ({ items }: Menu) => items.classList.contains('open');

  /** The operator chooses these keys on the settings' page "Shortcuts". */
  function showChosenKeys(): void {
    const { undo, redo } = settings.document.shortcuts.keyboard;
    undoKey.textContent = undo;
    redoKey.textContent = redo;
  }

  function open(shown: Menu | null): void {
    if (shown) showChosenKeys();
    for (const menu of menus) {
      const isShown = menu === shown;
      // Nothing in a closed menu can keep the focus, so its button gets it.
      if (!isShown && menu.items.contains(document.activeElement)) menu.button.focus();
      menu.items.classList.toggle('open', isShown);
      menu.button.classList.toggle('active', isShown);
      menu.button.ariaExpanded = String(isShown);
    }
  }

  for (const menu of menus) {
    const { button, items } = menu;
    const place = button.parentElement;
    place?.addEventListener('mousedown', (press) => press.preventDefault());
    place?.addEventListener('focusout', ({ relatedTarget }) => {
      if (relatedTarget instanceof Node && !place.contains(relatedTarget)) open(null);
    });
    button.addEventListener('click', (click) => {
      click.stopPropagation();
      open(isOpen(menu) ? null : menu);
      // The button was pressed by the keyboard, not by the pointer.
      if (click.detail === 0) items.querySelector('button')?.focus();
    });
    button.addEventListener('pointerenter', () => {
      if (menus.some(isOpen)) open(menu);
    });
    items.addEventListener('click', (click) => {
      click.stopPropagation();
      const item = click.target instanceof Element && click.target.closest('button');
      if (!item) return;
      open(null);
      workspaceWindow.runMorvaneMenuAction(item.dataset.menuAction ?? '');
    });
  }
  document.addEventListener('click', () => open(null));
  closeByEscape(
    () => menus.some(isOpen),
    () => open(null),
  );
}
