import { isOperatorBusy, stopWriting, whoseKey } from './typing/follow-keys';
import { isField } from './typing/whose-key';

export interface OverlayKeys {
  /** In reading order. */
  buttons: readonly HTMLElement[];
  /** What has the focus at first. */
  first: HTMLElement | undefined;
  isOnTop(): boolean;
  dismiss(): void;
}

/**
 * Shows a box and lets keys answer it, but none that was meant for something else: one that is held,
 * a blank, which is GO, or what the operator is writing. A text goes on being written below the box,
 * and only the next key after its end answers.
 */
export function openForKeys(
  dialog: HTMLDialogElement,
  { buttons, first, isOnTop, dismiss }: OverlayKeys,
  signal: AbortSignal,
): void {
  const primary = buttons.at(-1);
  let openedAt = performance.now();
  let hasMovedFocus = false;

  function takeKeys(): void {
    if (signal.aborted || dialog.matches(':modal')) return;
    stopWriting();
    openedAt = performance.now();
    dialog.open = false;
    dialog.showModal();
    first?.focus();
  }

  function leaveToText(event: KeyboardEvent): void {
    // Tab may have led to a button of the page.
    if (!isField(whoseKey(event)) && event.key !== 'Tab') refuse(event);
    // The text hears of its end first.
    setTimeout(() => isOperatorBusy() || takeKeys());
  }

  function answer(event: KeyboardEvent): void {
    const { key } = event;
    if (key === 'Tab') hasMovedFocus = true;
    const isHeld = event.repeat || event.timeStamp < openedAt;
    // The browser itself presses the focused button by a blank. Whoever looks at the stage means GO
    // by it, and would say yes to what has just been asked, such as Stop All from another device.
    const isYes = !hasMovedFocus && buttons.length > 1 && primary?.matches(':focus');
    const isStrayBlank = key === ' ' && (isHeld || isYes);
    if (event.isComposing || (!isStrayBlank && key !== 'Enter' && key !== 'Escape')) return;
    refuse(event);
    if (isHeld || isStrayBlank) return;
    if (key === 'Escape') dismiss();
    else (buttons.find((button) => button.matches(':focus')) ?? primary)?.click();
  }

  window.addEventListener(
    'keydown',
    (event) => {
      if (!isOnTop()) return;
      if (dialog.matches(':modal')) answer(event);
      else leaveToText(event);
    },
    { capture: true, signal },
  );
  dialog.addEventListener('mousedown', (press) => {
    // An answer by the pointer leaves the caret where it is.
    if (!dialog.matches(':modal')) press.preventDefault();
  });
  if (isOperatorBusy()) dialog.open = true;
  else takeKeys();
}

function refuse(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
