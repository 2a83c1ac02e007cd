const FIELDS = 'input, textarea, select, [data-shortcut-capture], [data-shortcut-capture] *';

/** Whether keys go into a field: then they are text, and nobody's commands. */
export function isTypingInEditable(): boolean {
  const focused = document.activeElement;
  return focused instanceof HTMLElement && (focused.isContentEditable || focused.matches(FIELDS));
}
