import { withPlainDigits } from '../morvane-core/time-text';
import { SLIP_PX } from './pointer-drag';
import { isLeft } from './typing/fields';

/** The fields in which a number, a time or a level is typed. */
export const NUMBERS = 'input:is([type="number"], [inputmode])';
/** Numbers of seconds in which minutes can be typed as well: "1:30". */
const SECONDS = '[data-takes-minutes]';

/**
 * Lets a comma enter a point in numbers, digits of every script their own, and blanks nothing; lets
 * the wheel scroll the page over them. The click that leads into a number selects it.
 */
export function bindNumberFields(): void {
  selectByClick();
  readComposed();
  document.addEventListener('beforeinput', (event) => {
    const { data, target, cancelable } = event;
    if (!data || !cancelable || !isNumberField(target) || readTyped(target, data) !== '') return;
    // The browser would delete what is selected, and drop the letter. No text begins with it.
    event.preventDefault();
    event.stopImmediatePropagation();
  });
  // The window hears of it last, when the text has begun.
  window.addEventListener('beforeinput', (event) => {
    const { data, target, cancelable } = event;
    if (!data || !cancelable || !isNumberField(target)) return;
    const typed = readTyped(target, data);
    const isTime = typed.includes(':') && target.type === 'number';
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
 * What a number takes of what is typed or pasted there. A blank is meant as GO, and a letter as
 * another command, or it is a unit: "-6 dB".
 */
function readTyped(field: HTMLInputElement, text: string): string {
  const plain = withPlainDigits(text).replace(/\s/g, '');
  const typed = field.inputMode === 'numeric' ? plain : plain.replace(/[,،]/g, '.');
  if (field.type !== 'number') return typed;
  const others = field.matches(SECONDS) ? /[^\d.:+-]/g : /[^\d.+-]/g;
  return typed.replace('−', '-').replace(others, '');
}

/**
 * Reads what is composed, as on a Japanese keyboard, when it is finished. It can't be refused before
 * it stands there, and until then the browser says "" of a number.
 */
function readComposed(): void {
  let before = { text: '', isSelected: false };
  document.addEventListener('compositionstart', ({ target }) => {
    if (!isNumberField(target)) return;
    before = { text: target.value, isSelected: String(getSelection()) === target.value };
  });
  const waitForEnd = (event: Event) => {
    const isComposing = event instanceof InputEvent && event.isComposing;
    if (isComposing && isNumberField(event.target)) event.stopImmediatePropagation();
  };
  window.addEventListener('input', waitForEnd, { capture: true });
  document.addEventListener('compositionend', ({ target, data }) => {
    if (!isNumberField(target)) return;
    const isRefused = readTyped(target, data) === '';
    const text = isRefused ? before.text : readTyped(target, target.value);
    if (target.value !== text) target.value = text;
    if (isRefused && before.isSelected) target.select();
    target.dispatchEvent(new InputEvent('input', { bubbles: true }));
  });
}

/**
 * Selects all of a number with the click that gives it the focus, as Tab does: else what is typed
 * would join what stands there. What a drag has selected stays, but for the digit over which a hasty
 * hand has slipped.
 */
function selectByClick(): void {
  let before: Element | null = null;
  let press: Pick<PointerEvent, 'target' | 'screenX'> = { target: null, screenX: 0 };
  const rememberPress = (event: PointerEvent) => {
    before = document.activeElement;
    press = event;
  };
  document.addEventListener('pointerdown', rememberPress, { capture: true });
  document.addEventListener('click', ({ target, screenX }) => {
    const field = document.activeElement;
    if (field === before || !isNumberField(field)) return;
    // A click on the label of a field is followed by one on the field. A press that has slipped out of
    // the field is a click on what lies around it.
    if (target !== field && press.target !== field) return;
    const isClick = Math.abs(screenX - press.screenX) <= SLIP_PX;
    if (isClick || String(getSelection()) === '') field.select();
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
