/**
 * Whose a key is. In a text, letters are written, and in a list they choose; a box, a fader or a
 * colour is changed by other keys alone; a read-only text is only selected and copied. All that is
 * left are commands.
 */
export type KeyOwner = 'text' | 'list' | 'box' | 'read-only' | 'command';

/** Whose a key would be by the focus alone. */
export type Focus = KeyOwner | 'nothing';

/** What a key does to a text. Enter and Escape end it; an accent is a letter, too. */
export type Press = 'letter' | 'blank' | 'tab' | 'end' | 'other';

/** What the operator has done last. */
export interface Hands {
  /** Used a field, which may have gone since; left a text by Tab; or turned to something else. */
  at: 'field' | 'tab' | 'elsewhere';
  press: Press | null;
  /** When the last key came, or the field went. */
  since: number;
}

export const IDLE: Hands = { at: 'elsewhere', press: null, since: 0 };

/** Whoever has seen that the field is gone rests for so long before the next key is GO. */
const REST_MS = 5000;

/** Whose this key is, and what the operator has done with it. */
export function takeKey(
  hands: Hands,
  press: Press,
  focus: Focus,
  now: number,
): { owner: KeyOwner; hands: Hands } {
  const give = (owner: KeyOwner, at: Hands['at']) => ({ owner, hands: { at, press, since: now } });
  if (hands.at === 'tab' && press === 'letter' && !takesLetters(focus)) {
    // The Tab has led to no other text, and the first one goes on all the same.
    return hasRested(hands, now) ? give('command', 'elsewhere') : give('text', 'field');
  }
  // Nobody writes two blanks: this is GO, pressed again since nothing happened.
  const isGoAgain = focus === 'nothing' && press === 'blank' && hands.press === 'blank';
  if (isGoAgain) return give('command', 'elsewhere');
  const owner = whoseNext(hands, focus, now);
  if (!isField(owner) || press === 'end') return give(owner, 'elsewhere');
  if (press === 'tab') return give(owner, takesLetters(owner) ? 'tab' : 'elsewhere');
  return give(owner, 'field');
}

/** The focus has left its place: perhaps the field has gone, and the operator sees it only now. */
export function loseFocus(hands: Hands, now: number): Hands {
  return hands.at === 'field' ? { ...hands, since: now } : hands;
}

/** The focus has come here. What a Tab has led to isn't used yet, unless letters are written there. */
export function moveFocus(hands: Hands, focus: Focus): Hands {
  return hands.at === 'tab' && !takesLetters(focus) ? hands : turnTo(hands, focus);
}

/** The operator has done something else than to write: only a field that has the focus now goes on. */
export function turnTo(hands: Hands, focus: Focus): Hands {
  return { ...hands, at: isField(focus) ? 'field' : 'elsewhere' };
}

/** Whose the next key is, as far as that doesn't depend on the key. */
export function whoseNext(hands: Hands, focus: Focus, now: number): KeyOwner {
  if (focus !== 'nothing') return focus;
  return hands.at === 'field' && !hasRested(hands, now) ? 'text' : 'command';
}

/** Whether the next keys are for a field or its text, also when a question opens over it. */
export function isBusy(hands: Hands, focus: Focus, now: number): boolean {
  if (hands.at === 'field' && focus !== 'nothing') return true;
  return hands.at !== 'elsewhere' && !hasRested(hands, now);
}

/** Whether a field takes the key. A read-only one takes none: GO must not get lost there. */
export function isField(place: Focus): boolean {
  return takesLetters(place) || place === 'box';
}

/** Whether Ctrl+D and the like are commands of the page, also with the focus there. */
export function leavesCommands(owner: KeyOwner): boolean {
  return owner === 'box' || owner === 'command';
}

function takesLetters(place: Focus): boolean {
  return place === 'text' || place === 'list';
}

function hasRested({ since }: Hands, now: number): boolean {
  return now - since >= REST_MS;
}
