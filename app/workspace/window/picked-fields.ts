import { stopWriting } from '../../page/typing';

/** Fields in which a value is picked and not typed. */
const PICKED =
  'input:is([type="checkbox"], [type="radio"], [type="range"], [type="color"]), select';

/**
 * Takes the focus from fields for picking when the pointer is done with them. Else the next key
 * would go there: a blank that is meant as GO would tick the box once more.
 */
export function bindPickedFields(): void {
  const leave = (field: EventTarget | null) => {
    const isByPointer = !document.documentElement.classList.contains('keyboard-focus-mode');
    if (!isByPointer || !(field instanceof HTMLElement) || !field.matches(PICKED)) return;
    stopWriting();
    field.blur();
  };
  document.addEventListener('change', ({ target }) => leave(target));
  // A list or a colour picker may be closed without a change. So the focus is also taken away when
  // the next key comes, which is then a shortcut.
  window.addEventListener('keydown', () => leave(document.activeElement), { capture: true });
}
