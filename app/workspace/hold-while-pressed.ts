import type { Needs } from './services';

/** Lists and colour pickers, which stay open after they were pressed. */
const OPENED = ':is(select, [type="color"])';
/** Keys that only pass by a list. */
const PASSING = ['Tab', 'Escape', 'Shift', 'Control', 'Alt', 'Meta'];

/**
 * Keeps in sight the cues for which something in this part of the page is pressed or chosen: GO may
 * move on meanwhile, and the press may end the text that has kept them there. Whether it still is can
 * be seen on the page, and is looked up with each frame: a list is left in more ways than events tell.
 */
export function holdWhilePressed(
  { clock, editInProgress }: Needs<'clock' | 'editInProgress'>,
  part: HTMLElement,
): void {
  let isPressed = false;
  let isChosen = false;
  const isInList = () => part.contains(document.activeElement?.closest(OPENED) ?? null);

  function hold(): void {
    isChosen = false;
    const letGo = editInProgress.hold();
    // The click comes right after the pointer is let go, and thus before the next look.
    const look = () => {
      if (isPressed || (isInList() && !isChosen)) clock.frame(look);
      else letGo();
    };
    clock.frame(look);
  }

  part.addEventListener('pointerdown', () => {
    isPressed = true;
    hold();
  });
  // While another window is in front, the page may not hear that the pointer is let go. Then its
  // next move tells.
  for (const type of ['pointerup', 'pointercancel', 'pointermove'] as const) {
    window.addEventListener(type, ({ buttons }) => {
      isPressed &&= buttons > 0;
    });
  }
  part.addEventListener('keydown', ({ key }) => {
    if (isInList() && !PASSING.includes(key)) hold();
  });
  part.addEventListener('change', ({ target }) => {
    // A text that was being written ends with the press on a list, and changes, too.
    if (!(target instanceof Element && target.matches(OPENED))) return;
    isChosen = true;
    // The pointer may have been let go in the open list, which the page doesn't hear.
    isPressed = false;
  });
}
