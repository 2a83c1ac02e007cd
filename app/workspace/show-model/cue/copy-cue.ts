import { parentLink } from '../groups/group-tree';
import { withNumber } from '../lists/numbering';
import type { Cue } from './cue';
import { withFields } from './cue-defaults';
import { newCueId } from './new-cue';
import { serializeCueForStorage } from './stored-cue';

/**
 * Cues like these, with ids of their own and these numbers. Those whose group was copied stand in
 * its copy, the others in none.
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
