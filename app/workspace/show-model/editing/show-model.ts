import type { Needs } from '../../services';
import { linkLoadedRows, normalizeAndCompactGroupOrder } from '../groups/group-order';
import type { CueList, EditStep, ShowModel, ShowWriter } from '../show';
import { changesOf, createAnnouncer } from './announce';
import { changesSince, takeBackFields } from './field-changes';
import {
  type Direction,
  History,
  type HistoryEntry,
  type RowsChange,
  restoreRows,
} from './history';
import { settle } from './settle';
import { createShowState, type Step, writeFields } from './show-state';

export function createShowModel(services: Needs<'log'>): ShowModel {
  const state = createShowState();
  const { write } = state;
  const history = new History();
  const { listen, announce } = createAnnouncer(services);
  let running: { step: Step; undo?: string } | null = null;

  /**
   * Runs a step. When something in it fails, the show is as it was before. `remember` gets what the
   * step has changed.
   */
  function run<T>(
    { keepOrder }: { keepOrder: boolean },
    change: () => T,
    remember: (step: Step, undo?: string) => void,
  ): T {
    const step = state.begin();
    const own: typeof running = { step };
    running = own;
    let result: T;
    try {
      result = change();
      settle(state, step, { keepOrder });
    } catch (error) {
      state.takeBack(step);
      throw error;
    } finally {
      state.end();
      running = null;
    }
    history.keepLists(state.lists);
    remember(step, own.undo);
    announce(changesOf(state, step));
    return result;
  }

  function edit<T>({ undo, unsaved, gesture }: EditStep, change: (write: ShowWriter) => T): T {
    if (!running) {
      return run(
        { keepOrder: false },
        () => edit({ undo, unsaved }, change),
        (step, label) => {
          const entry = label ? wayBack(step, label) : null;
          if (entry) history.push({ ...entry, gesture });
        },
      );
    }
    const { step } = running;
    const { counts } = step;
    running.undo ??= undo;
    step.counts = unsaved !== false;
    try {
      return change(write);
    } finally {
      step.counts = counts;
    }
  }

  /** The entry by which Undo takes the step back; null when it has changed nothing. */
  function wayBack(step: Step, label: string): HistoryEntry | null {
    const lists = new Map<CueList, RowsChange | null>();
    for (const cue of step.fields.keys()) {
      const home = state.homeOf(cue);
      if (home) lists.set(home, null);
    }
    for (const [list, { rows: before, selection }] of step.lists) {
      const after = state.rowsOf(list);
      const isThere = state.lists.includes(list);
      if (isThere && before !== after) lists.set(list, { before, after, selection });
    }
    if (lists.size === 0) return null;
    // A step that led the operator to another list leads back, too.
    if (state.visible !== step.visible && !lists.has(step.visible)) lists.set(step.visible, null);
    return { label, shown: step.visible, lists, fields: changesSince(step.fields) };
  }

  /** Goes back over a step. What else has changed since stays as it is. */
  function restore({ shown, lists, fields }: HistoryEntry): void {
    const mixed: CueList[] = [];
    for (const [list, change] of lists) {
      if (!change) continue;
      const { rows, since } = restoreRows(change, state.rowsOf(list));
      const rest = normalizeAndCompactGroupOrder(since);
      write.rows(list, since.length > 0 ? [...rows, ...rest.cues] : rows);
      writeFields(write, rest.fields);
      write.selection(list, change.selection);
      if (rows !== change.before) mixed.push(list);
    }
    writeFields(write, takeBackFields(fields));
    for (const { cues } of mixed) writeFields(write, linkLoadedRows(cues));

    const [touched = shown] = lists.keys();
    if (lists.has(shown)) write.visible(shown);
    else if (!lists.has(state.visible)) write.visible(touched);
    write.file({ saved: false });
  }

  function travel(direction: Direction, backLabel: string): HistoryEntry | undefined {
    const entry = history.next(direction);
    if (entry) {
      run(
        { keepOrder: true },
        () => restore(entry),
        (step) => history.follow(direction, wayBack(step, backLabel)),
      );
    }
    return entry;
  }

  return {
    get lists() {
      return state.lists;
    },
    get visible() {
      return state.visible;
    },
    get file() {
      return state.file;
    },
    homeOf: state.homeOf,
    edit,
    onChange: listen,
    undoCueEdit() {
      const entry = travel('undo', 'Redo');
      services.log(entry ? `Undo: ${entry.label}` : 'Nothing to undo');
    },
    redoCueEdit() {
      services.log(travel('redo', 'Undo') ? 'Redo' : 'Nothing to redo');
    },
  };
}
