const FIELDS = 'input, textarea, select, [data-shortcut-capture], [data-shortcut-capture] *';
const TEXTS = 'input:not([type="checkbox"], [type="radio"], [type="range"]), textarea, select';
const WRITTEN =
  'input:not([type="checkbox"], [type="radio"], [type="range"], [type="color"]), textarea';

/** Whether keys go into a field: then they are text, and nobody's commands. */
export function isTypingInEditable(): boolean {
  return isFocusIn(FIELDS);
}

/**
 * Whether a field takes the next key as text. A read-only one can have the focus and takes none: GO
 * must not get lost there.
 */
export function isFieldTakingKeys(): boolean {
  return isTypingInEditable() && !document.activeElement?.matches('[readonly]');
}

/** A field for a text, which may be read-only. */
export function isTextField(element: unknown): element is HTMLInputElement | HTMLTextAreaElement {
  return element instanceof Element && element.matches(WRITTEN);
}

/** Whether letters can be written there. */
export function takesText(element: Element): boolean {
  const isEditable = element instanceof HTMLElement && element.isContentEditable;
  return isEditable || (isTextField(element) && !element.readOnly);
}

/** Whether Undo and Redo are for a text. Everywhere else they are the show's. */
export function isWritingText(): boolean {
  return document.activeElement !== null && takesText(document.activeElement);
}

/** Whether Ctrl+Z and Ctrl+D are the field's own. A check box leaves them to the page. */
export function isTypingText(): boolean {
  return isFocusIn(TEXTS);
}

function isFocusIn(selector: string): boolean {
  const focused = document.activeElement;
  return focused instanceof HTMLElement && (focused.isContentEditable || focused.matches(selector));
}
