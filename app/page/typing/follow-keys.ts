import { isInQuestion, readFocus, readPress } from './fields';
import {
  IDLE,
  isBusy,
  type KeyOwner,
  loseFocus,
  moveFocus,
  takeKey,
  turnTo,
  whoseNext,
} from './whose-key';

let hands = IDLE;
/** The last key, of which everybody is told the same. */
let last: { event: KeyboardEvent; owner: KeyOwner } | null = null;
let beforeKey: (event: KeyboardEvent) => void = () => {};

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
  window.addEventListener('keydown', whoseKey, inCapture);
  document.addEventListener('focusin', ({ target }) => {
    if (!isInQuestion(target)) hands = moveFocus(hands, readFocus());
  });
  document.addEventListener('focusout', () => {
    hands = loseFocus(hands, performance.now());
  });
  for (const press of ['pointerdown', 'click']) {
    const endText = ({ target }: Event) => {
      // A text goes on below a question. What the press itself asks is answered at once.
      if (isInQuestion(target)) return;
      stopWriting();
      // The press may have taken the focus elsewhere, or left the caret in the text.
      setTimeout(goByFocus);
    };
    window.addEventListener(press, endText, inCapture);
  }
}

/**
 * Calls `act` with each key before it is judged whose that is: `act` may take the focus from where
 * the key would go.
 */
export function beforeKeys(act: (event: KeyboardEvent) => void): void {
  beforeKey = act;
}

/** Whose this key is, which has just been pressed. */
export function whoseKey(event: KeyboardEvent): KeyOwner {
  if (last?.event === event) return last.owner;
  beforeKey(event);
  const focus = readFocus();
  const press = readPress(event);
  const now = performance.now();
  const taken = press
    ? takeKey(hands, press, focus, now)
    : { owner: whoseNext(hands, focus, now), hands };
  hands = taken.hands;
  last = { event, owner: taken.owner };
  // The element to which a Tab has led would keep the next keys.
  if (focus !== taken.owner && document.activeElement instanceof HTMLElement) {
    document.activeElement.blur();
  }
  return taken.owner;
}

/** Whose the next key is. */
export function whoseNextKey(): KeyOwner {
  return whoseNext(hands, readFocus(), performance.now());
}

/** Whether keys are for a text or another field, whatever opens or goes meanwhile. */
export function isOperatorBusy(): boolean {
  return isBusy(hands, readFocus(), performance.now());
}

/** The operator is done with the field: the next key is for something else, also if the field stays. */
export function stopWriting(): void {
  hands = { ...hands, at: 'elsewhere' };
}

/** The operator has done something else than to write: only a field that has the focus now goes on. */
export function goByFocus(): void {
  hands = turnTo(hands, readFocus());
}
