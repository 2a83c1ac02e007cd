/** How keys are named, whatever the language of the keyboard. */
import { textOf } from '../settings/stored-values';

export type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey'> &
  Partial<Pick<KeyboardEvent, 'code'>>;

const MODIFIERS = ['Ctrl', 'Alt', 'Shift', 'Meta'] as const;
type Modifier = (typeof MODIFIERS)[number];

const MODIFIER_WORDS: ReadonlyMap<string, Modifier> = new Map([
  ['control', 'Ctrl'],
  ['ctrl', 'Ctrl'],
  ['option', 'Alt'],
  ['alt', 'Alt'],
  ['shift', 'Shift'],
  ['cmd', 'Meta'],
  ['command', 'Meta'],
  ['meta', 'Meta'],
]);

/** "shift+ctrl+z" and "Ctrl + Shift + Z" are "Ctrl+Shift+Z"; empty when no key is named. */
export function normalizeKeyboardAssignment(value: unknown): string {
  const held = new Set<Modifier>();
  let key = '';
  for (const part of textOf(value).split('+')) {
    const modifier = MODIFIER_WORDS.get(part.trim().toLowerCase());
    if (modifier) held.add(modifier);
    else key = normalizeKeyName(part) || key;
  }
  return key && [...MODIFIERS.filter((modifier) => held.has(modifier)), key].join('+');
}

function normalizeKeyName(name: string): string {
  const key = name.trim();
  if (/^esc$/i.test(key)) return 'Escape';
  if (/^spacebar$/i.test(key)) return 'Space';
  const arrow = /^arrow\s*(up|down|left|right)$/i.exec(key)?.[1];
  return arrow ? `Arrow${capitalize(arrow.toLowerCase())}` : capitalize(key);
}

/** A letter without a capital of its own, such as "ß", stays as it is: "SS" is on no key. */
function capitalize(text: string): string {
  const letter = text.charAt(0);
  const capital = letter.toUpperCase();
  return (capital.length === 1 ? capital : letter) + text.slice(1);
}

/** The pressed key as a cue's hot key, like "Ctrl + Shift + Q"; empty for modifiers alone. */
export function formatCapturedHotKey(press: KeyPress, key = latinKey(press)): string {
  if (!key || ['Control', 'Shift', 'Alt', 'AltGraph', 'Meta'].includes(key)) return '';
  const held = [
    press.ctrlKey && 'Ctrl',
    press.shiftKey && 'Shift',
    press.altKey && 'Alt',
    press.metaKey && 'Meta',
  ];
  const name = key === ' ' ? 'Space' : key.replace(/^Arrow(?=.)/, 'Arrow ');
  return [...held.filter(Boolean), capitalize(name)].join(' + ');
}

/**
 * The pressed key as a shortcut, like "Ctrl+Shift+Q"; empty for modifiers alone, and for "+", which
 * separates the parts of a shortcut.
 */
export function normalizeKeyboardEvent(press: KeyPress): string {
  return normalizeKeyboardAssignment(formatCapturedHotKey(press));
}

/**
 * The key as a Latin keyboard names it. What an Arabic one writes as "س" and "ج" are the keys S and [
 * there. The browser calls all keys "Dead" that only put an accent on the next letter, so these are
 * named by their place.
 */
export function latinKey({
  key,
  code = '',
  shiftKey,
}: Pick<KeyPress, 'key' | 'code'> & Partial<Pick<KeyPress, 'shiftKey'>>): string {
  const letter = /^Key([A-Z])$/.exec(code)?.[1];
  if (key === 'Dead') return letter ?? (ACCENT_KEYS.get(code) || code || key);
  if (letter) return /^\P{ASCII}/u.test(key) ? letter : key;
  if (!OTHER_SCRIPT.test(key)) return key;
  const [plain, shifted] = SIGN_KEYS.get(code) ?? /^Numpad(\d)$/.exec(code)?.[1] ?? '';
  return (shiftKey && shifted) || plain || key;
}

/** A letter or digit, or a part of one, that is neither Latin nor common to many scripts. */
const OTHER_SCRIPT = /^(?![\p{Script=Latin}\p{Script_Extensions=Common}])[\p{L}\p{M}\p{Nd}]/u;

/** What a Latin keyboard has on the keys beside its letters, alone and with Shift. */
const SIGN_KEYS: ReadonlyMap<string, string> = new Map([
  ['Backquote', '`~'],
  ['Digit1', '1!'],
  ['Digit2', '2@'],
  ['Digit3', '3#'],
  ['Digit4', '4$'],
  ['Digit5', '5%'],
  ['Digit6', '6^'],
  ['Digit7', '7&'],
  ['Digit8', '8*'],
  ['Digit9', '9('],
  ['Digit0', '0)'],
  ['Minus', '-_'],
  ['Equal', '=+'],
  ['BracketLeft', '[{'],
  ['BracketRight', ']}'],
  ['Backslash', '\\|'],
  ['Semicolon', ';:'],
  ['Quote', '\'"'],
  ['Comma', ',<'],
  ['Period', '.>'],
  ['Slash', '/?'],
]);

/** Where keys for accents lie. What stands on them differs from country to country. */
const ACCENT_KEYS: ReadonlyMap<string, string> = new Map([
  ['Backquote', 'Key left of 1'],
  ['Digit6', '6'],
  ['Minus', 'Key right of 0'],
  ['Equal', 'Key left of Backspace'],
  ['BracketLeft', 'Key right of P'],
  ['BracketRight', '2nd key right of P'],
  ['Semicolon', 'Key right of L'],
  ['Quote', '2nd key right of L'],
  ['Backslash', '3rd key right of L'],
]);
