import { withPlainDigits } from '../morvane-core/time-text';

const NUMBERS = 'input:is([type="number"], [inputmode])';

/**
 * Lets a comma enter a point in numbers, and digits of every script their own; lets the wheel scroll
 * the page over them.
 */
export function bindNumberFields(): void {
  document.addEventListener('beforeinput', (event) => {
    const { data, target } = event;
    if (!data || !isNumberField(target)) return;
    const isPoint = /^[,،]$/.test(data) && target.inputMode !== 'numeric';
    const typed = isPoint ? '.' : withPlainDigits(data);
    if (typed === data) return;
    // The browser would drop the comma, and 2,5 be 25.
    event.preventDefault();
    // Deprecated, and still the only way to enter something that keeps the field's own undo.
    document.execCommand('insertText', false, typed);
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

function isNumberField(target: EventTarget | null): target is HTMLInputElement {
  return target instanceof HTMLInputElement && target.matches(NUMBERS);
}
