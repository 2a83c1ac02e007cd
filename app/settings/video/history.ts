import type { VideoOutputProfile } from '../../morvane-core/settings/profiles';
import type { Mapping } from './mapping';

/** The mappings that Undo and Redo lead to, the nearest one last. */
export interface History {
  readonly undo: readonly Mapping[];
  readonly redo: readonly Mapping[];
}

const LONGEST = 100;

export const NO_HISTORY: History = { undo: [], redo: [] };

/** Keeps what was before a step, unless the step changed nothing. */
export function recordStep(history: History, before: Mapping, after: Mapping): History {
  if (areSameOutputs(before.outputs, after.outputs)) return history;
  return { undo: [...history.undo, before].slice(-LONGEST), redo: [] };
}

/** One step back or forth; undefined when there is none. */
export function takeStep(
  history: History,
  way: 'undo' | 'redo',
  now: Mapping,
): { history: History; mapping: Mapping } | undefined {
  const mapping = history[way].at(-1);
  if (!mapping) return undefined;
  const rest = history[way].slice(0, -1);
  const next =
    way === 'undo'
      ? { undo: rest, redo: [...history.redo, now] }
      : { undo: [...history.undo, now], redo: rest };
  return { history: next, mapping };
}

/** Compares all but whether the displays are connected, which isn't the operator's work. */
function areSameOutputs(
  one: readonly VideoOutputProfile[],
  other: readonly VideoOutputProfile[],
): boolean {
  const text = (outputs: readonly VideoOutputProfile[]) =>
    JSON.stringify(outputs, (key, value) =>
      key === 'status' || key === 'deviceAvailable' ? undefined : value,
    );
  return one === other || text(one) === text(other);
}
