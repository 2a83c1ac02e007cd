import { beforeKeys, stopWriting } from '../../page/typing/follow-keys';

/** Fields in which a value is picked and not typed. */
const PICKED =
  'input:is([type="checkbox"], [type="radio"], [type="range"], [type="color"]), select';
/** GO, the buttons below it, and those that add cues. */
const PRESSED = '.left-panel button';

/**
 * Takes the focus from fields for picking, and from the buttons that run the show, when the pointer
 * is done with them. Else the next key would go there: a blank that is meant as GO would tick the box
 * once more, and Enter would start a second cue.
 */
export function bindPickedFields(): void {
  const leave = (field: EventTarget | null, those: string) => {
    const isByPointer = !document.documentElement.classList.contains('keyboard-focus-mode');
    if (!isByPointer || !(field instanceof HTMLElement) || !field.matches(those)) return;
    stopWriting();
    field.blur();
  };
  document.addEventListener('change', ({ target }) => leave(target, PICKED));
  // A list or a colour picker may be closed without a change. So the focus is also taken away when
  // the next key comes, which is then a shortcut. From a button Tab leads on.
  beforeKeys(({ key }) => {
    const leadsOn = key === 'Tab' || key === 'Shift';
    leave(document.activeElement, leadsOn ? PICKED : `${PICKED}, ${PRESSED}`);
  });
}
