import { findElement } from '../../../page/find-element';

/** The loop count is changed after a double click or Enter, so that nobody types into it unasked. */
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
  // With the focus there, a blank would be no GO.
  count.addEventListener('mousedown', (event) => {
    if (count.readOnly) event.preventDefault();
  });
  // Once it is open, Enter means that the count is right.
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
