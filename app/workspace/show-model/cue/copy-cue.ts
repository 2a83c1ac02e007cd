import { parentLink } from '../groups/group-tree';
import { getTargetNumber, withNumber, withTarget } from '../lists/numbering';
import type { Cue } from './cue';
import { withFields } from './cue-defaults';
import { newCueId } from './new-cue';
import { serializeCueForStorage } from './stored-cue';

/**
 * Copies of these cues, with ids of their own and these numbers. A cue whose group was copied, too,
 * stands in the group's copy, any other in none. In the same way a Stop cue whose song was copied,
 * too, stops the song's copy: else nothing would stop the songs of a duplicated list.
 */
export function copyCues(cues: readonly Cue[], numbers: readonly string[]): Cue[] {
  const copies = new Map<string, Cue>();
  const newNumbers = getNewNumbers(cues, numbers);
  for (const [at, cue] of cues.entries()) {
    const number = numbers[at] ?? '';
    const target = newNumbers.get(getTargetNumber(cue));
    const group = copies.get(cue.parentId ?? '') ?? null;
    const copy = withFields(serializeCueForStorage(cue), {
      ...withNumber(cue, number),
      ...(target && withTarget(cue, target)),
      ...parentLink(group),
      level: group ? cue.level : undefined,
    });
    copies.set(cue.id, { ...copy, id: newCueId() });
  }
  return [...copies.values()];
}

/** The new numbers by the old ones. A number that several cues had names none of them. */
function getNewNumbers(cues: readonly Cue[], numbers: readonly string[]): Map<string, string> {
  const found = new Map<string, string>();
  for (const [at, { number }] of cues.entries()) {
    const old = number.trim();
    if (old !== '') found.set(old, found.has(old) ? '' : (numbers[at] ?? ''));
  }
  return found;
}
