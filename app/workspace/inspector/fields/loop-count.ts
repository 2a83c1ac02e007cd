import { findElement } from '../../../page/find-element';
import { openText } from '../../../page/text-field';

/**
 * The loop count is changed after a double click or Enter, so that nobody types into it unasked.
 */
export function letLoopCountBeTyped(): void {
  const count = findElement('propGroupLoopCount', HTMLInputElement);
  const open = () => openText(count, count.value === '∞' ? '0' : count.value);
  count.addEventListener('dblclick', open);
  // While it is read-only, the field can't take the focus. Else a blank, which is GO, would go
  // there.
  count.addEventListener('mousedown', (event) => {
    if (count.readOnly) event.preventDefault();
  });
  count.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || !count.readOnly) return;
    // The same Enter would end the text that it begins.
    event.stopPropagation();
    event.preventDefault();
    open();
  });
}
