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

type StepName = Pick<EditStep, 'undo' | 'begunIn'>;

export function createShowModel(services: Needs<'log'>): ShowModel {
  const state = createShowState();
  const { write } = state;
  const history = new History();
  const { listen, announce } = createAnnouncer(services);
  let running: ({ step: Step } & StepName) | null = null;

  /**
   * Runs a step. When something in it fails, the show is as it was before. `remember` gets what the
   * step has changed.
   */
  function run<T>(
    { keepOrder }: { keepOrder: boolean },
    change: () => T,
    remember: (step: Step, name: StepName) => void,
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
    remember(step, own);
    announce(changesOf(state, step));
    return result;
  }

  function edit<T>(how: EditStep, change: (write: ShowWriter) => T): T {
    const { undo, begunIn, unsaved, gesture } = how;
    if (!running) {
      return run(
        { keepOrder: false },
        () => edit(how, change),
        (step, name) => {
          const entry = name.undo ? wayBack(step, name.undo, name.begunIn) : null;
          if (entry) history.push({ ...entry, gesture });
        },
      );
    }
    const { step } = running;
    const { counts } = step;
    running.undo ??= undo;
    running.begunIn ??= begunIn;
    step.counts = unsaved !== false;
    try {
      return change(write);
    } finally {
      step.counts = counts;
    }
  }

  /** The entry by which Undo takes the step back; null when it has changed nothing. */
  function wayBack(step: Step, label: string, shown: CueList = step.visible): HistoryEntry | null {
    const lists = new Map<CueList, RowsChange | null>();
    for (const cue of step.fields.keys()) {
      const home = state.homeOf(cue);
      if (home) lists.set(home, null);
    }
    for (const [list, { rows, selection }] of step.lists) {
      const change = {
        before: rows,
        after: state.rowsOf(list),
        selection: { before: selection, after: list.selection },
      };
      // The last row of a group that is dragged out of it keeps its place, and is selected all the same.
      const isSelected = lists.has(list) && selection !== list.selection;
      const isThere = state.lists.includes(list);
      if (isThere && (isSelected || change.before !== change.after)) lists.set(list, change);
    }
    if (lists.size === 0) return null;
    // A step that led the operator to another list leads back, too.
    if (state.visible !== shown && !lists.has(shown)) lists.set(shown, null);
    return { label, shown, lists, fields: changesSince(step.fields) };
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
      // GO may have moved it on since, or the operator: then it stays with them.
      const { selection } = change;
      if (list.selection === selection.after) write.selection(list, selection.before);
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
