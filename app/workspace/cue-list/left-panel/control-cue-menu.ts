import { findElement } from '../../../page/find-element';
import { closeByEscape } from '../../../page/popup-menu';
import type { Needs } from '../../services';

/** How far the menu stays from its button and from the edges of the window. */
const GAP_PX = 8;

/**
 * Places the tools for control cues beside the button that opens them, in Edit mode. The browser
 * opens and closes them, and gives the focus back.
 */
export function bindControlCueMenu({ workspaceWindow }: Needs<'workspaceWindow'>): void {
  const menu = findElement('controlCueMenu');
  const button = findElement('controlCueBtn');

  const position = () => {
    if (!menu.matches(':popover-open')) return;
    const room = { width: innerWidth, height: innerHeight };
    const place = besideButton(button.getBoundingClientRect(), menu.getBoundingClientRect(), room);
    menu.style.left = `${place.left}px`;
    menu.style.top = `${place.top}px`;
  };
  menu.addEventListener('beforetoggle', (event) => {
    if (event.newState === 'open' && !workspaceWindow.canEditWorkspace()) event.preventDefault();
  });
  menu.addEventListener('toggle', ({ newState }) => {
    button.ariaExpanded = String(newState === 'open');
    position();
    if (newState === 'open') menu.querySelector('button')?.focus();
  });
  workspaceWindow.onModeChange(closeControlCueMenu);
  menu.addEventListener('click', closeControlCueMenu);
  closeByEscape(() => menu.matches(':popover-open'), closeControlCueMenu);
  window.addEventListener('blur', closeControlCueMenu);
  window.addEventListener('resize', position);
  window.addEventListener('scroll', position, { capture: true, passive: true });
}

function closeControlCueMenu(): void {
  findElement('controlCueMenu').hidePopover();
}

interface Size {
  width: number;
  height: number;
}

/** On the right of the button, else on its left, and always within the window. */
export function besideButton(
  button: { left: number; right: number; top: number },
  menu: Size,
  room: Size,
): { left: number; top: number } {
  const lastLeft = room.width - GAP_PX - menu.width;
  const lastTop = room.height - GAP_PX - menu.height;
  let left = button.right + GAP_PX;
  if (left > lastLeft) left = button.left - GAP_PX - menu.width;
  if (left < GAP_PX) left = lastLeft;
  return {
    left: Math.round(Math.max(GAP_PX, left)),
    top: Math.round(Math.max(GAP_PX, Math.min(button.top, lastTop))),
  };
}
