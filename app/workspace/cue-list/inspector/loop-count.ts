import { findElement } from '../../../page/find-element';

/**
 * The loop count is changed after a double click or Enter, so that nobody types into it unasked.
 */
export function letLoopCountBeTyped(): void {
  const count = findElement('propGroupLoopCount', HTMLInputElement);
  const open = () => {
    if (!count.readOnly || count.disabled) return;
    count.readOnly = false;
    if (count.value === '∞') count.value = '0';
    count.focus();
    count.select();
  };
  count.addEventListener('dblclick', open);
  // While it is read-only, the field can't take the focus. Else a blank, which is GO, would go
  // there.
  count.addEventListener('mousedown', (event) => {
    if (count.readOnly) event.preventDefault();
  });
  // While a count is typed, Enter ends that.
  count.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Enter' || !count.readOnly) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      open();
    },
    { capture: true },
  );
  count.addEventListener('focusout', () => {
    count.readOnly = true;
  });
}
