/** Fields in which a value is picked and not typed. */
const PICKED =
  'input:is([type="checkbox"], [type="radio"], [type="range"], [type="color"]), select';

/**
 * Such a field gives up the focus when the pointer is done with it. Else the next key would go
 * there: a blank that is meant as GO would tick the box once more.
 */
export function bindPickedFields(): void {
  const leave = () => {
    const focused = document.activeElement;
    const isByPointer = !document.documentElement.classList.contains('keyboard-focus-mode');
    if (isByPointer && focused instanceof HTMLElement && focused.matches(PICKED)) focused.blur();
  };
  document.addEventListener('change', leave);
  // Lists and colours may be closed without a change. The key is then a shortcut again.
  window.addEventListener('keydown', leave, { capture: true });
}
