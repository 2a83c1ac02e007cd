import { render, type TemplateResult } from 'lit-html';
import { goByFocus, whoseKey } from './typing/follow-keys';

/** How much of the window stays free around a menu. */
const EDGE_PX = 6;

/** How to close the menu that a click on this button has opened. */
const closers = new WeakMap<EventTarget, () => void>();

/**
 * Opens a menu of buttons at the pointer, or below the button that was clicked, in the place of any
 * other. It goes with the first command, a press or a turn of the wheel beside it, Escape, a new size
 * of the window, or another click on that button.
 */
export function openPopupMenu(event: MouseEvent, content: TemplateResult): void {
  event.preventDefault();
  const button = event.type === 'click' ? (event.currentTarget as HTMLElement) : null;
  const closeOwn = button && closers.get(button);
  if (closeOwn) {
    closeOwn();
    return;
  }
  const menu = document.createElement('div');
  menu.className = 'popup-menu';
  // Opened "auto", the menu would be closed by the browser when the button that opened it is let go
  // beside it.
  menu.popover = 'manual';
  const focusedBefore = document.activeElement;
  menu.tabIndex = -1;
  render(content, menu);
  document.body.append(menu);
  menu.showPopover();
  const place = (at: number, size: number, room: number) =>
    `${Math.max(EDGE_PX, Math.min(at, room - size - EDGE_PX))}px`;
  // The keyboard presses a button, too, and knows no pointer.
  const { left, bottom } =
    button?.getBoundingClientRect() ?? new DOMRect(event.clientX, event.clientY);
  menu.style.left = place(left, menu.offsetWidth, innerWidth);
  menu.style.top = place(bottom, menu.offsetHeight, innerHeight);
  const buttons = [...menu.querySelectorAll<HTMLElement>('button:enabled')];
  (buttons[0] ?? menu).focus();

  const end = new AbortController();
  const close = () => {
    end.abort();
    menu.remove();
    if (button) closers.delete(button);
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus();
  };
  if (button) closers.set(button, close);
  const closeBy = (type: string, isMeant: (target: Node) => boolean) =>
    window.addEventListener(
      type,
      ({ target }) => {
        if (!(target instanceof Node) || isMeant(target)) close();
      },
      { capture: true, signal: end.signal },
    );
  closeBy('resize', () => true);
  closeBy('pointerdown', (target) => !menu.contains(target) && !button?.contains(target));
  // By the keyboard, another menu can be asked for without a press.
  closeBy('contextmenu', () => true);
  // The wheel closes the menu, but no other scrolling: the press that opens the menu can bring a
  // row into view, and so can GO.
  closeBy('wheel', (target) => !menu.contains(target));
  closeByEscape(() => true, close, end.signal);

  // The menu closes before the command runs, which may open something that takes the focus.
  menu.addEventListener(
    'click',
    ({ target }) => {
      if (target instanceof Element && target.closest('button')) close();
    },
    { capture: true },
  );
  const step = (key: KeyboardEvent) => {
    const by = { ArrowDown: 1, ArrowUp: -1 }[key.key];
    if (!by || buttons.length === 0) return;
    const focused = buttons.findIndex((button) => button.matches(':focus'));
    buttons.at((focused + by) % buttons.length)?.focus();
    key.preventDefault();
    key.stopImmediatePropagation();
  };
  // The menu hears its keys before the shortcuts, by which they would move the selection.
  window.addEventListener('keydown', step, { capture: true, signal: end.signal });
}

/**
 * Closes something by Escape. The key is heard before the shortcuts, which keep it to themselves:
 * by default it is Stop All. A text that is being written hears nothing of it, or it would be given
 * up.
 */
export function closeByEscape(
  isOpen: () => boolean,
  close: () => void,
  signal?: AbortSignal,
): void {
  const closeAlone = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !isOpen()) return;
    const isInText = whoseKey(event) === 'text';
    close();
    if (!isInText) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    goByFocus();
  };
  window.addEventListener('keydown', closeAlone, { capture: true, signal });
}
