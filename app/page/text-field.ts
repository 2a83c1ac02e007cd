import { bindNumberFields } from './number-field';
import { bindTextUndo } from './text-undo';
import { isLeft, isTextField, takesText } from './typing/fields';
import { followWriting, stopWriting } from './typing/follow-keys';

/**
 * What becomes of a text. Writing begins with the first letter, or when a name is opened where it
 * stands, and lasts until the field is left: by Enter, by a press elsewhere, or by Escape, which
 * stores nothing. In a note Enter begins a new line, and Escape only leads out.
 */
export interface WrittenText {
  /** Before the first letter. */
  begin?(): void;
  /** With each letter. */
  type?(text: string): void;
  /**
   * When the field is left, and when GO comes or the show is saved meanwhile. Not called when the
   * text is the one that was stored last.
   */
  store(text: string): void;
  /** The field has been left. */
  end?(how: { isGivenUp: boolean }): void;
  /** Escape does nothing here. */
  ignoresEscape?: boolean;
  /**
   * Tab ends the text like Enter: no other text follows, but perhaps the button that stops a cue.
   */
  endsByTab?: boolean;
}

interface Writing {
  readonly field: HTMLElement;
  readonly text: WrittenText;
  /** The text before the first letter, or as it was stored last. */
  stored: string;
  /** The field was opened for this text alone, and is closed again afterwards. */
  isOpened: boolean;
}

const texts = new WeakMap<EventTarget, WrittenText>();
let writing: Writing | null = null;

/**
 * Says what becomes of what is written in this field. Called again, it counts from the next text
 * on.
 */
export function bindText(field: HTMLElement, text: WrittenText): void {
  texts.set(field, text);
}

/** Whether a text is being written in this field, which nobody else may change then. */
export function isWriting(field: HTMLElement): boolean {
  return writing?.field === field;
}

/** Stores what is being written now. The writing goes on. */
export function storeWrittenText(): void {
  if (!writing || isUnfinished(writing.field)) return;
  const text = readText(writing.field);
  if (text === writing.stored) return;
  writing.stored = text;
  writing.text.store(text);
}

/**
 * Lets the operator write in a field that otherwise is only read, until they leave it. `text` is
 * what they begin with.
 */
export function openText(field: HTMLElement, text = readText(field)): void {
  if (isWriting(field)) return;
  const isClosed = !takesText(field);
  if (field instanceof HTMLInputElement) field.readOnly = false;
  else {
    field.contentEditable = 'plaintext-only';
    field.spellcheck = false;
  }
  field.focus();
  const begun = begin(field);
  if (begun) begun.isOpened = isClosed;
  showText(field, text);
  if (field instanceof HTMLInputElement) field.select();
  else getSelection()?.selectAllChildren(field);
}

/** Ends what is being written, when the next letter would be for something else. */
export function leaveText(): void {
  finish();
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && takesText(focused)) focused.blur();
}

/** The operator has given a command: what they were writing is kept, and the next key isn't for it. */
export function turnFromText(): void {
  leaveText();
  stopWriting();
}

/**
 * Shows a text in the field. The one that stands there isn't set again, which would move the
 * cursor. What was all selected stays so, and the next letter takes its place.
 */
export function showText(field: HTMLElement, text: string): void {
  if (readText(field) === text && !isUnfinished(field)) return;
  const selected = field === document.activeElement ? String(getSelection()) : '';
  const isAllSelected = selected !== '' && selected === readText(field);
  if ('value' in field) field.value = text;
  else field.textContent = text;
  if (isAllSelected && isTextField(field)) field.select();
}

/** Follows all texts of the page. Called once. */
export function bindTextFields(): void {
  followWriting();
  bindNumberFields();
  document.addEventListener('beforeinput', ({ target }) => begin(target));
  document.addEventListener('input', ({ target: field }) => {
    if (!(field instanceof HTMLElement)) return;
    // The arrows of a number are heard only here, when their step is made. To begin shows the number
    // before it once more.
    const written = readText(field);
    const begun = begin(field);
    if (!begun || isUnfinished(field)) return;
    showText(field, written);
    begun.text.type?.(written);
  });
  // A number that is stepped counts at once, and so does a text while another window is in front.
  document.addEventListener('change', ({ target }) => {
    if (target === writing?.field) storeWrittenText();
  });
  document.addEventListener('keydown', leaveByKey);
  document.addEventListener('focusout', (event) => {
    if (event.relatedTarget !== writing?.field && isLeft(event)) finish();
  });
  // It writes fields that are left anew, so it comes after the end of the text.
  bindTextUndo();
}

/** What is written in this field, from now on or already; null when nothing can be. */
function begin(field: EventTarget | null): Writing | null {
  const text = field && texts.get(field);
  if (!text || !(field instanceof HTMLElement) || !hasCaret(field)) return null;
  if (writing?.field === field) return writing;
  finish();
  text.begin?.();
  writing = { field, text, stored: readText(field), isOpened: false };
  return writing;
}

function leaveByKey(event: KeyboardEvent): void {
  const { target: field, key } = event;
  if (event.isComposing || !(field instanceof HTMLElement) || !hasCaret(field)) return;
  const text = texts.get(field);
  const isNote = field instanceof HTMLTextAreaElement;
  const isLeft =
    (key === 'Enter' && !isNote) ||
    (key === 'Escape' && !text?.ignoresEscape) ||
    (key === 'Tab' && text?.endsByTab);
  if (!text || !isLeft) return;
  event.preventDefault();
  event.stopPropagation();
  finish({ isGivenUp: key === 'Escape' && !isNote });
  // The next key is a shortcut again.
  field.blur();
}

/** Whether the next letter goes into this field. */
function hasCaret(field: HTMLElement): boolean {
  return field === document.activeElement && takesText(field);
}

function finish({ isGivenUp } = { isGivenUp: false }): void {
  if (!writing) return;
  if (!isGivenUp) storeWrittenText();
  const { field, text, isOpened } = writing;
  writing = null;
  if (isOpened) closeText(field);
  text.end?.({ isGivenUp });
}

function closeText(field: HTMLElement): void {
  if (field instanceof HTMLInputElement) {
    field.readOnly = true;
    return;
  }
  // A caret that is left behind makes the browser search all rows before each frame.
  const selection = getSelection();
  if (field.contains(selection?.anchorNode ?? null)) selection?.removeAllRanges();
  field.contentEditable = 'inherit';
  field.scrollLeft = 0;
}

/** The browser doesn't tell of what is no number yet, such as a minus alone: it says "". */
function isUnfinished(field: HTMLElement): boolean {
  return field instanceof HTMLInputElement && field.validity.badInput;
}

function readText(field: HTMLElement): string {
  return 'value' in field ? String(field.value) : (field.textContent ?? '');
}
