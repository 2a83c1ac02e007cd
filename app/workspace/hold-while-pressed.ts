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
  function holdUntil(ends: readonly string[], on: EventTarget): void {
    const isInside = (target: EventTarget | null) =>
      on instanceof Element && target instanceof Element && on.contains(target);
    const letGo = editInProgress.hold();
    const events = new AbortController();
    const end = (event: Event) => {
      if (event instanceof PointerEvent && event.buttons > 0) return;
      // In an open list the focus goes from entry to entry.
      if (event instanceof FocusEvent && isInside(event.relatedTarget)) return;
      events.abort();
      // The click comes right after the pointer is let go.
      clock.after(0, letGo);
    };
    for (const type of ends) on.addEventListener(type, end, { signal: events.signal });
  }
  const holdWhileOpen = (list: Element) => holdUntil(['change', 'focusout'], list);
  // While another window is in front, the page may not hear that the pointer is let go. Then its
  // next move tells.
  const holdPress = () => holdUntil(['pointerup', 'pointercancel', 'pointermove'], window);
  const listAt = ({ target }: Event) => {
    if (!(target instanceof Element)) return null;
    // A press on its label opens a colour picker, too.
    const labelled = target.closest('label')?.querySelector('[type="color"]:enabled');
    return target.closest(OPENED) ?? labelled;
  };

  part.addEventListener('pointerdown', (press) => {
    const list = listAt(press);
    if (list) holdWhileOpen(list);
    else holdPress();
  });
  part.addEventListener('keydown', (press) => {
    const list = listAt(press);
    if (list && !PASSING.includes(press.key)) holdWhileOpen(list);
  });
}
