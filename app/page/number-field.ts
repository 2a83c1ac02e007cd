import { withPlainDigits } from '../morvane-core/time-text';
import { isLeft } from './typing/fields';

/** The fields in which a number, a time or a level is typed. */
export const NUMBERS = 'input:is([type="number"], [inputmode])';
/** Numbers of seconds in which minutes can be typed as well: "1:30". */
const SECONDS = '[data-takes-minutes]';

/**
 * Lets a comma enter a point in numbers, and digits of every script their own; lets the wheel scroll
 * the page over them. The click that leads into a number selects it.
 */
export function bindNumberFields(): void {
  selectByClick();
  document.addEventListener('beforeinput', (event) => {
    const { data, target } = event;
    if (!data || !isNumberField(target)) return;
    const isPoint = /^[,،]$/.test(data) && target.inputMode !== 'numeric';
    const typed = isPoint ? '.' : withPlainDigits(data);
    const isTime = typed.includes(':') && target.type === 'number' && target.matches(SECONDS);
    if (typed === data && !isTime) return;
    // The browser would drop the comma and the colon: 2,5 would be 25, and 1:30 be 130.
    event.preventDefault();
    if (isTime) makeText(target);
    // Deprecated, and still the only way to enter something that keeps the field's own undo.
    document.execCommand('insertText', false, typed);
  });
  // The window hears of it last, when what was typed has been read.
  window.addEventListener('focusout', (event) => {
    const { target } = event;
    if (isNumberField(target) && target.matches(SECONDS) && isLeft(event)) target.type = 'number';
  });
  document.addEventListener(
    'wheel',
    ({ target }) => {
      if (target !== document.activeElement || !isNumberField(target) || target.readOnly) return;
      // The browser steps the number that has the focus, unless it is read-only at that moment.
      target.readOnly = true;
      setTimeout(() => {
        target.readOnly = false;
      });
    },
    { passive: true },
  );
}

/**
 * Selects all of a number with the click that gives it the focus, as Tab does: else what is typed
 * would join what stands there. What a drag has selected stays.
 */
function selectByClick(): void {
  let before: Element | null = null;
  const rememberFocus = () => {
    before = document.activeElement;
  };
  document.addEventListener('pointerdown', rememberFocus, { capture: true });
  // A click on the label of a field is followed by one on the field.
  document.addEventListener('click', ({ target }) => {
    if (target === before || target !== document.activeElement || !isNumberField(target)) return;
    if (String(getSelection()) === '') target.select();
  });
}

/** Lets a number take every letter. What is selected stays so, though only a text tells where it is. */
function makeText(field: HTMLInputElement): void {
  const selection = getSelection();
  const selected = String(selection).length;
  if (selected > 0) selection?.modify('move', 'backward', 'character');
  selection?.modify('extend', 'backward', 'lineboundary');
  const start = String(selection).length;
  field.type = 'text';
  field.setSelectionRange(start, start + selected);
}

function isNumberField(target: EventTarget | null): target is HTMLInputElement {
  return target instanceof HTMLInputElement && target.matches(NUMBERS);
}
