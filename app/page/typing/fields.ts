/** Fields, the focus and keys of a page, in the words of `whose-key.ts`. */
import type { Focus, Press } from './whose-key';

const WRITTEN =
  'input:not([type="checkbox"], [type="radio"], [type="range"], [type="color"]), textarea';
const MODIFIERS = ['Shift', 'CapsLock', 'AltGraph', 'Control', 'Alt', 'Meta'];

/** A field for a text, which may be read-only. */
export function isTextField(element: unknown): element is HTMLInputElement | HTMLTextAreaElement {
  return element instanceof Element && element.matches(WRITTEN);
}

/** Whether letters can be written in this element. */
export function takesText(element: Element): boolean {
  const isEditable = element instanceof HTMLElement && element.isContentEditable;
  return isEditable || (isTextField(element) && !element.readOnly);
}

/** What keys would do where the focus is now. */
export function readFocus(): Focus {
  const { activeElement: focused, body } = document;
  if (focused === null || focused === body) return 'nothing';
  if (takesText(focused)) return 'text';
  if (isTextField(focused)) return 'read-only';
  // The entries of an open list have the focus themselves.
  if (focused.closest('select')) return 'list';
  return focused.matches('input') ? 'box' : 'command';
}

/**
 * What the key does to a text. Null when it only changes other keys, such as Shift, or when it is
 * held and does once more what its press did.
 */
export function readPress(event: KeyboardEvent): Press | null {
  const { key, ctrlKey, altKey, metaKey, repeat } = event;
  if (repeat || MODIFIERS.includes(key)) return null;
  if (endsWriting(event)) return 'end';
  if (key === 'Tab') return 'tab';
  if (key === ' ') return 'blank';
  // An accent and a character that is still being composed have no letter yet.
  const isWritten = key.length === 1 || key === 'Dead' || key === 'Process';
  return isWritten && !ctrlKey && !altKey && !metaKey ? 'letter' : 'other';
}

/** Whether a text ends with this key. A note goes on behind Enter, and so does an unfinished word. */
function endsWriting({ key, isComposing, target }: KeyboardEvent): boolean {
  const isEnd = key === 'Escape' || (key === 'Enter' && !(target instanceof HTMLTextAreaElement));
  return isEnd && !isComposing;
}

/**
 * Whether a field is left for good. When a question or another window comes in front of it, the focus
 * comes back.
 */
export function isLeft({ target, relatedTarget }: FocusEvent): boolean {
  return target !== document.activeElement && !isInQuestion(relatedTarget);
}

export function isInQuestion(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('dialog') !== null;
}
