import type { Cue } from '../../app/workspace/show-model';

/**
 * The rows of a cue list as a line of text: "a G -b -H --c d". A capital letter is a group, a small
 * one a Hold cue, and each "-" is a level. Ids, numbers and names are the letters.
 */
export function cuesOf(outline: string, fields: Record<string, Partial<Cue>> = {}): Cue[] {
  const open: string[] = [];
  return outline.split(' ').map((row) => {
    const id = row.replace(/^-*/, '');
    const level = row.length - id.length;
    const parent = open[level - 1];
    open[level] = id;
    return {
      id,
      number: id,
      name: id,
      type: /^[A-Z]/.test(id) ? 'Group' : 'Hold',
      notes: '',
      color: '#8b949e',
      armed: true,
      level,
      ...(parent && { parentId: parent }),
      ...fields[id],
    };
  });
}

/** The outline of these rows. What names another group than the one it stands in says so: "-b^X". */
export function outlineOf(cues: readonly Cue[]): string {
  const open: string[] = [];
  return cues
    .map(({ id, level = 0, parentId }) => {
      open[level] = id;
      const wrong = parentId === open[level - 1] ? '' : `^${parentId}`;
      return `${'-'.repeat(level)}${id}${wrong}`;
    })
    .join(' ');
}
