import type { Cue, CueList } from '../../show-model';
import type { Run } from '../run/run';

/**
 * How the cards stand: each run with what it started right below it, as the rows do; then whatever
 * is nested deeper.
 */
export function getActiveCueRenderOrder(
  runs: readonly Run[],
  homeOf: (cue: Cue) => CueList | undefined,
): readonly Run[] {
  const children = runs.filter(({ parent }) => parent && !parent.parent);
  const rows = new Map<Cue, number>();
  for (const list of new Set(children.map(({ cue }) => homeOf(cue)))) {
    for (const [row, cue] of list?.cues.entries() ?? []) rows.set(cue, row);
  }
  const rowOf = ({ cue }: Run) => rows.get(cue) ?? Number.POSITIVE_INFINITY;
  children.sort((one, other) => Math.sign(rowOf(one) - rowOf(other)) || 0);

  const below = new Map<Run | null, Run[]>();
  for (const child of children) {
    const siblings = below.get(child.parent);
    if (siblings) siblings.push(child);
    else below.set(child.parent, [child]);
  }
  const roots = runs.filter(({ parent }) => !parent);
  const inOrder = roots.flatMap((root) => [root, ...(below.get(root) ?? [])]);
  return [...new Set([...inOrder, ...runs])];
}
