/*
 * Works out what a step changed in the show and tells the listeners, one batch after the other.
 * changesOf compares the present state with the earlier one that the step holds, so it has to run
 * after the step was applied; the announcer then hands such a list to each listener.
 */
import { errorText } from '../../../morvane-core/error-text';
import type { Needs } from '../../services';
import type { CueList, ShowChange } from '../show';
import { changesGroup, type ShowState, type Step } from './show-state';

export type ShowListener = (changes: readonly ShowChange[]) => void;

export interface Announcer {
  listen(listener: ShowListener): () => void;
  /**
   * Tells all listeners of the changes. What a listener itself changes meanwhile is announced when
   * all have heard of these.
   */
  announce(changes: readonly ShowChange[]): void;
}

export function createAnnouncer(services: Needs<'log'>): Announcer {
  const listeners = new Set<ShowListener>();
  const waiting: (readonly ShowChange[])[] = [];
  let isAnnouncing = false;

  // A listener that throws mustn't keep the others from hearing, nor leave isAnnouncing set, since
  // later batches would then only pile up.
  function tell(listener: ShowListener, changes: readonly ShowChange[]): void {
    try {
      listener(changes);
    } catch (error) {
      services.log(`A change of the show couldn't be shown everywhere: ${errorText(error)}`);
    }
  }

  return {
    listen(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    announce(changes) {
      if (changes.length > 0) waiting.push(changes);
      // When a listener calls announce during batch A, its batch B is only queued; the loop below
      // delivers it once all have heard A.
      if (isAnnouncing) return;
      isAnnouncing = true;
      for (let next = waiting.shift(); next; next = waiting.shift()) {
        // The copy keeps a listener that is added meanwhile from hearing a batch halfway through.
        for (const listener of [...listeners]) tell(listener, next);
      }
      isAnnouncing = false;
    },
  };
}

/** What a step changed. */
export function changesOf(state: ShowState, step: Step): ShowChange[] {
  const { lists, visible, file } = state;
  const changes: ShowChange[] = [];
  const tabs = [...step.lists].map(([list, { name }]) => ({ list, name }));
  const hasSameTabs =
    tabs.length === lists.length &&
    lists.every((list, tab) => list === tabs[tab]?.list && list.name === tabs[tab].name);
  if (!hasSameTabs || visible !== step.visible) changes.push({ what: 'lists' });
  const regrouped = new Set<CueList | undefined>();
  for (const [cue, before] of step.fields) {
    if (changesGroup(before)) regrouped.add(state.homeOf(cue));
  }
  for (const list of lists) {
    // Rows are compared by identity, and a list that the step doesn't know counts as moved.
    const isMoved = step.lists.get(list)?.rows !== state.rowsOf(list);
    if (isMoved || regrouped.has(list)) changes.push({ what: 'rows', list });
  }
  for (const cue of step.fields.keys()) {
    const list = state.homeOf(cue);
    // A cue that is no longer in a list has no home and is left out.
    if (list) changes.push({ what: 'cue', list, cue });
  }
  const selection = step.lists.get(visible)?.selection;
  if (step.reselected || visible !== step.visible || selection !== visible.selection) {
    changes.push({ what: 'selection' });
  }
  if (file !== step.file) changes.push({ what: 'file' });
  return changes;
}
