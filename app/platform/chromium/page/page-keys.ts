import type { MenuKey } from '../../platform';

export type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'ctrlKey' | 'altKey' | 'metaKey' | 'shiftKey'
>;

/**
 * What becomes of a key that no page took: it is kept where it types or edits, it is one of the View
 * menu, or it is refused, since it would steer the browser behind the window.
 * Runs inside pages, so it uses nothing from outside.
 */
export function judgeKey(press: KeyPress, onMac: boolean): 'keep' | 'refuse' | MenuKey {
  const { altKey, shiftKey } = press;
  // What an Arabic keyboard writes as "ؤ" is the C key, and copies with Ctrl.
  const isForeign = /^\P{ASCII}/u.test(press.key) && /^Key[A-Z]$/.test(press.code);
  const key = isForeign ? press.code.slice(-1) : press.key;
  if (key === 'F11') return 'F11';
  if (/^F\d+$/.test(key)) return altKey && key === 'F4' ? 'keep' : 'refuse';

  if (!(onMac ? press.metaKey : press.ctrlKey)) {
    const steers = altKey && !onMac && /^([a-z]|Home|ArrowLeft|ArrowRight)$/i.test(key);
    return steers ? 'refuse' : 'keep';
  }
  // Windows reports AltGr, which types, as Ctrl with Alt.
  if (altKey) return onMac ? 'refuse' : 'keep';

  if (key === '+' || key === '=') return 'Ctrl+Plus';
  if (key === '-') return 'Ctrl+Minus';
  if (key === '0' || press.code === 'Digit0') return 'Ctrl+0';

  if (shiftKey && key === 'Delete') return 'refuse';
  const edits = /^([acvxyz ]|Backspace|Delete|Insert|Enter|Home|End|Arrow\w+)$/i.test(key);
  // Elsewhere Ctrl+W isn't kept: it lies beside Ctrl+S, and would end a show that was just saved.
  const closesOrHides = onMac && /^[hmqw]$/i.test(key);
  const modifies = /^(Shift|Control|Meta|Alt)$/.test(key);
  return edits || closesOrHides || modifies ? 'keep' : 'refuse';
}
