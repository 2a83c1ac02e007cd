import { isLeft, isTextField } from './typing/fields';

/**
 * Lets Undo and Redo change only what was typed in the field that has the focus, since it was
 * entered. By itself the browser keeps one history for all texts of a page, and goes back in a field
 * that was left long ago.
 */
export function bindTextUndo(): void {
  document.addEventListener('beforeinput', (event) => {
    const isHistory = ['historyUndo', 'historyRedo'].includes(event.inputType);
    if (isHistory && event.target !== document.activeElement) event.preventDefault();
  });
  document.addEventListener('focusout', (event) => {
    const { target: field } = event;
    if (!isLeft(event) || !isTextField(field)) return;
    // The browser forgets what was typed in a field whose text comes from the page.
    const { value } = field;
    field.value = '';
    field.value = value;
  });
}
