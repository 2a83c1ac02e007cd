import { readPress } from '../../page/typing/fields';

/** Besides letters and blanks, they are for an open list. */
const LIST_KEYS = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Enter', 'Escape', 'Tab'];
/** They move in a long list. Remote controls send them for the show. */
const PAGE_KEYS = ['Home', 'End', 'PageUp', 'PageDown'];
/** They would delete the cue whose list is open. */
const DELETE_KEYS = ['Backspace', 'Delete'];

/**
 * Lets the pointer choose in open lists as arrows do: Enter takes the entry that it is on. Calls
 * `left` with each list that has closed and has the focus.
 */
export function bindOpenLists(left: (list: HTMLSelectElement) => void): void {
  document.addEventListener('pointermove', ({ target }) => {
    if (target instanceof HTMLOptionElement && target !== document.activeElement) {
      target.focus({ preventScroll: true });
    }
  });
  document.addEventListener('focusin', ({ target: list, relatedTarget: entry }) => {
    if (!(list instanceof HTMLSelectElement && entry instanceof HTMLOptionElement)) return;
    if (!list.contains(entry)) return;
    // A press on its scroll bar takes the focus from the entry, and arrows would do nothing.
    if (list === getOpenList()) entry.focus({ preventScroll: true });
    else left(list);
  });
}

/** The list of choices that is open, where the browser has the page draw it (`choice-lists.css`). */
export function getOpenList(): HTMLSelectElement | null {
  // In `:is` a browser that doesn't know the state finds nothing, instead of an error.
  return document.querySelector<HTMLSelectElement>('select:is(:open)');
}

/** Whether the open list takes the key. Letters and long ways are for it only when Tab has led there. */
export function isForOpenList(event: KeyboardEvent, isByPointer: boolean): boolean {
  const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
  const press = readPress(event);
  if (press === null || DELETE_KEYS.includes(key)) return true;
  const isPlain = !shiftKey && !ctrlKey && !altKey && !metaKey;
  if (isPlain && LIST_KEYS.includes(key)) return true;
  const isLongWay = isPlain && PAGE_KEYS.includes(key);
  return !isByPointer && (press === 'letter' || press === 'blank' || isLongWay);
}

/** Closes the list, and leaves nothing there that would take the next key. */
export function closeList(list: HTMLSelectElement): void {
  // No call closes it, but the browser does when it may no longer have the page draw it.
  list.style.appearance = 'none';
  list.getBoundingClientRect();
  list.style.appearance = '';
  // Its entry has the focus until the next frame.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}
