import { withPlainDigits } from '../../morvane-core/time-text';
import { readPress } from '../../page/typing/fields';
import { beforeKeys, stopWriting } from '../../page/typing/follow-keys';
import { bindOpenLists, closeList, getOpenList, isForOpenList } from './open-list';

/** Fields in which a value is picked and not typed. */
const PICKED =
  'input:is([type="checkbox"], [type="radio"], [type="range"], [type="color"]), select';
/** GO, the buttons below it, and those that add cues. */
const PRESSED = '.left-panel button';
/** Besides digits and signs, they change a number. */
const NUMBER_KEYS = ['ArrowUp', 'ArrowDown', 'Backspace', 'Delete'];

/**
 * Takes the focus from fields for picking, and from the buttons that run the show, when the pointer
 * is done with them. Else the next key would go there: a blank that is meant as GO would tick the box
 * once more, and Enter would start a second cue. A number that is changed by its small arrows keeps
 * the focus for the keys that change it.
 */
export function bindPickedFields(): void {
  const leave = (field: EventTarget | null, those: string) => {
    if (isByPointer() && field instanceof HTMLElement && field.matches(those)) leaveField(field);
  };
  document.addEventListener('change', ({ target }) => leave(target, PICKED));
  // A list has the focus back from its entries when it has closed, also behind its change.
  bindOpenLists((list) => leave(list, PICKED));
  // A list or a colour picker may be closed without a change. So the focus is also taken away when
  // the next key comes, which is then a shortcut. From a button Tab leads on.
  const steppedNumber = followSteps();
  beforeKeys((event) => {
    const list = getOpenList();
    if (list) {
      if (isForOpenList(event, isByPointer())) return;
      closeList(list);
      stopWriting();
    }
    const leadsOn = event.key === 'Tab' || event.key === 'Shift';
    leave(document.activeElement, leadsOn ? PICKED : `${PICKED}, ${PRESSED}`);
    const number = steppedNumber();
    if (number && readPress(event) && !changesNumber(event)) leaveField(number);
  });
}

/**
 * Answers the number that has the focus since the pointer was on its small arrows, as long as nothing
 * is written there.
 */
function followSteps(): () => HTMLElement | null {
  let stepped: EventTarget | null = null;
  const forget = () => {
    stepped = null;
  };
  document.addEventListener('pointerdown', forget, { capture: true });
  document.addEventListener('input', (event: Event) => {
    // Only what is written makes an `InputEvent`.
    if (event instanceof InputEvent) forget();
    else if (isByPointer()) stepped = event.target;
  });
  return () => {
    const { activeElement: focused } = document;
    return focused === stepped && focused instanceof HTMLElement ? focused : null;
  };
}

function changesNumber({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  const isWritten = /^[\d.,+-]$/.test(withPlainDigits(key)) || NUMBER_KEYS.includes(key);
  return isWritten && !ctrlKey && !altKey && !metaKey;
}

function isByPointer(): boolean {
  return !document.documentElement.classList.contains('keyboard-focus-mode');
}

function leaveField(field: HTMLElement): void {
  stopWriting();
  field.blur();
}
