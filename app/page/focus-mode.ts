const NAVIGATION_KEYS = ['Tab', 'ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'];
const PRESSED = 'button, [role="button"], [role="tab"], [role="menuitem"]';

/**
 * Lets the focus be seen while the operator moves it with the keyboard, and until the next press
 * of the pointer: the class `keyboard-focus-mode` stands on the root for the styles.
 */
export function initMorvaneFocusModality(): void {
  const { classList } = document.documentElement;
  const inCapture = { capture: true };
  document.addEventListener(
    'keydown',
    (event) => {
      // In an open list they only choose.
      const isChoosing = event.target instanceof HTMLOptionElement;
      if (NAVIGATION_KEYS.includes(event.key) && !isChoosing) classList.add('keyboard-focus-mode');
      // The browser presses a button again and again while Enter is held, GO among them.
      if (event.repeat && event.key === 'Enter' && isPressed(event.target)) event.preventDefault();
    },
    inCapture,
  );
  document.addEventListener(
    'pointerdown',
    () => classList.remove('keyboard-focus-mode'),
    inCapture,
  );
}

/** After Stop All by Escape: a button doesn't keep the focus that a click gave it. */
export function clearPointerControlFocusAfterEscape(): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && isPressed(focused)) focused.blur();
}

function isPressed(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches(PRESSED);
}
