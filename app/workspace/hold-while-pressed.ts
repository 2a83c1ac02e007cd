import type { Needs } from './services';

/** Lists and colour pickers, which stay open after they were pressed. */
const OPENED = ':is(select, [type="color"]):enabled';
/** Keys that only pass by a list. */
const PASSING = ['Tab', 'Escape', 'Shift', 'Control', 'Alt', 'Meta'];

/**
 * Keeps in sight the cues for which something in this part of the page is pressed, until its click
 * or change: GO may move on meanwhile, and the press may end the text that has kept them there.
 */
export function holdWhilePressed(
  { clock, editInProgress }: Needs<'clock' | 'editInProgress'>,
  part: HTMLElement,
): void {
  function holdUntil(ends: readonly string[], on: EventTarget, isEnd = (_: Event) => true): void {
    const letGo = editInProgress.hold();
    const events = new AbortController();
    const end = (event: Event) => {
      if (!isEnd(event)) return;
      events.abort();
      // The click comes right after the pointer is let go.
      clock.after(0, letGo);
    };
    for (const type of ends) on.addEventListener(type, end, { signal: events.signal });
  }
  const openedBy = ({ target }: Event) =>
    target instanceof Element ? target.closest(OPENED) : null;
  const holdOpened = (opened: Element) => holdUntil(['change', 'focusout'], opened);

  part.addEventListener('pointerdown', (press) => {
    const opened = openedBy(press);
    if (opened) holdOpened(opened);
    // While another window is in front, the page may not hear that the pointer is let go.
    else {
      holdUntil(
        ['pointerup', 'pointercancel', 'pointermove'],
        window,
        (event) => event instanceof PointerEvent && event.buttons === 0,
      );
    }
  });
  part.addEventListener('keydown', (press) => {
    const opened = openedBy(press);
    if (opened && !PASSING.includes(press.key)) holdOpened(opened);
  });
}
