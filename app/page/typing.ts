/** Who the operator's keys are for. */
const FIELDS = 'input, textarea, select, [data-shortcut-capture], [data-shortcut-capture] *';
const WRITTEN =
  'input:not([type="checkbox"], [type="radio"], [type="range"], [type="color"]), textarea';
/** A list goes to its choice by letters. */
const LETTERS = `${WRITTEN}, select`;

/** Whoever has seen that the field is gone rests for so long before the next key is GO. */
const REST_MS = 5000;

/** Whether the last key or press was for a field. */
let isWriting = false;
/** The last key, and when it came or the field went. */
let last = { key: '', at: 0 };
/** When the last key was a Tab that led out of a text, unless something was pressed elsewhere since. */
let tabbedOnAt: number | null = null;

/**
 * Follows whether the operator is writing. They end it by Enter, Escape, Tab or a press elsewhere.
 * When the field is taken from under their hands, with its row or its show, the letters that still
 * come were meant for it, and are nobody's commands. But GO must not get lost there: after a rest, or
 * with the second of two blanks, which nobody writes, keys are commands again.
 *
 * The same goes for who writes on at once behind a Tab that has led to no other text.
 */
export function followWriting(): void {
  const inCapture = { capture: true };
  const look = () => {
    isWriting = isFocusInField();
  };
  document.addEventListener('focusin', ({ target }) => {
    if (!isInQuestion(target)) look();
  });
  document.addEventListener('focusout', () => {
    last = { ...last, at: performance.now() };
  });
  for (const press of ['pointerdown', 'click']) {
    // The press may take the focus with it. One in a question doesn't: the text below it goes on.
    const endText = ({ target }: Event) => {
      if (isInQuestion(target)) return;
      tabbedOnAt = null;
      setTimeout(look);
    };
    window.addEventListener(press, endText, inCapture);
  }
  window.addEventListener(
    'keydown',
    (event) => {
      const { key } = event;
      if (['Shift', 'CapsLock', 'AltGraph'].includes(key)) return;
      if (tabbedOnAt !== null && isLetter(event) && !isFocusInText()) {
        isWriting = !hasRestedSince(tabbedOnAt);
        // A box that the Tab has led to would keep it, text or command.
        if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
      }
      const hasTabbedOn = key === 'Tab' && (isFocusInText() || isFieldGone());
      tabbedOnAt = hasTabbedOn ? performance.now() : null;
      if (isFocusInField()) isWriting = key !== 'Tab' && !endsWriting(event);
      else if (isFieldGone() && !event.repeat && key === ' ' && last.key === ' ') isWriting = false;
      last = { key, at: performance.now() };
    },
    inCapture,
  );
  // The key that ends a text that has gone is no command either, so this is heard last.
  window.addEventListener('keydown', (event) => {
    if (isFieldGone() && endsWriting(event)) isWriting = false;
  });
}

/** Whether keys are for a field, whatever opens or goes meanwhile. */
export function isOperatorWriting(): boolean {
  return isWriting && (!hasNoFocus() || isFieldGone());
}

/** The operator is done with the field: the next key is for something else, also if the field stays. */
export function stopWriting(): void {
  isWriting = false;
}

/** Whether a text ends with this key. A note goes on behind Enter, and so does an unfinished word. */
export function endsWriting({ key, isComposing, target }: KeyboardEvent): boolean {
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

/** Whether keys go into a field: then they are text, and nobody's commands. */
export function isTypingInEditable(): boolean {
  return isFocusIn(FIELDS) || isFieldGone();
}

/**
 * Whether a field takes the next key as text. A read-only one can have the focus and takes none: GO
 * must not get lost there.
 */
export function isFieldTakingKeys(): boolean {
  return isFocusInField() || isFieldGone();
}

export function isFocusInField(): boolean {
  return isFocusIn(FIELDS) && !document.activeElement?.matches('[readonly]');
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
  return (document.activeElement !== null && takesText(document.activeElement)) || isFieldGone();
}

/** Whether Ctrl+Z and Ctrl+D are the field's own. A check box leaves them to the page. */
export function isTypingText(): boolean {
  return isFocusIn(LETTERS) || isFieldGone();
}

/** Whether a field takes the next letter. */
function isFocusInText(): boolean {
  return isFocusIn(LETTERS) && isFocusInField();
}

/** Whether the key writes something, perhaps an accent first. A blank is GO. */
function isLetter({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  const isWritten = key.length === 1 || key === 'Dead' || key === 'Process';
  return isWritten && key !== ' ' && !ctrlKey && !altKey && !metaKey;
}

function isFocusIn(selector: string): boolean {
  const focused = document.activeElement;
  return focused instanceof HTMLElement && (focused.isContentEditable || focused.matches(selector));
}

/** The operator goes on writing in a field that isn't there any more. */
function isFieldGone(): boolean {
  return isWriting && hasNoFocus() && !hasRestedSince(last.at);
}

function hasRestedSince(time: number): boolean {
  return performance.now() - time >= REST_MS;
}

function hasNoFocus(): boolean {
  const focused = document.activeElement;
  return focused === null || focused === document.body;
}

function isInQuestion(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('dialog') !== null;
}
