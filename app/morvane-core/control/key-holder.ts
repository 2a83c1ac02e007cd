import { formatCapturedHotKey, type KeyPress, normalizeKeyboardAssignment } from './keys';
import { actions, type ShortcutAction } from './shortcuts';
import type { StartRules } from './start-rules';

/** What a key does: it is a shortcut, or starts a cue. */
export type KeyHolder<Cue> = { action: ShortcutAction } | { cue: Cue };

/**
 * Who has a key: the first shortcut that does, else the first of the cues. `names` are all that the
 * key has, as `getKeyName` and `getPressedNames` give them.
 */
export function getKeyHolder<Cue>(
  names: readonly string[],
  keyboard: Readonly<Record<ShortcutAction, string>>,
  cuesWith: (name: string) => readonly Cue[],
): KeyHolder<Cue> | undefined {
  const action = actions.find((one) => names.includes(getKeyName(keyboard[one])));
  if (action) return { action };
  const [cue] = names.flatMap(cuesWith);
  return cue && { cue };
}

/**
 * The key of a shortcut or a cue in one form, though they write it differently, and whether Caps Lock
 * was on or not. It is there to be compared, and not to be shown: "ß" and "ẞ" are "SS".
 */
function getKeyName(text: string): string {
  // Only cues can have the key "+", which separates the parts of a shortcut.
  const name = normalizeKeyboardAssignment(text) || text.trim();
  // The Turkish rules alone have a small letter for each capital: the one of "İ" is "i".
  return name.toLocaleLowerCase('tr').toUpperCase();
}

/** The names of a pressed key. What was stored long ago may call it as the keyboard of then did. */
export function getPressedNames(press: KeyPress): readonly string[] {
  const names = [formatCapturedHotKey(press), formatCapturedHotKey(press, press.key)];
  return [...new Set(names.filter(Boolean).map(getKeyName))];
}

/** What stands in place of a cue's key when it has none. */
export const NO_KEY = 'Not Assigned';

/** The name of the key that starts a cue with these rules; empty when none does. */
export function getHotKeyName({ hotCueEnabled, hotCueKey = '' }: StartRules): string {
  const isKey = hotCueEnabled && ![NO_KEY, 'Waiting for key...'].includes(hotCueKey.trim());
  return isKey ? getKeyName(hotCueKey) : '';
}
