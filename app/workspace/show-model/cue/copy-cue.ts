import { parentLink } from '../groups/group-tree';
import { withNumber } from '../lists/numbering';
import type { Cue } from './cue';
import { withFields } from './cue-defaults';
import { newCueId } from './new-cue';
import { serializeCueForStorage } from './stored-cue';

/**
 * Copies of these cues, with ids of their own and these numbers. A cue whose group was copied, too,
 * stands in the group's copy, any other in none.
 */
export function copyCues(cues: readonly Cue[], numbers: readonly string[]): Cue[] {
  const copies = new Map<string, Cue>();
  for (const [at, cue] of cues.entries()) {
    const number = numbers[at] ?? '';
    const group = copies.get(cue.parentId ?? '') ?? null;
    const copy = withFields(serializeCueForStorage(cue), {
      ...withNumber(cue, number),
      ...parentLink(group),
      level: group ? cue.level : undefined,
    });
    copies.set(cue.id, { ...copy, id: newCueId() });
  }
  return [...copies.values()];
}
