import { countText } from '../../count-text';
import type { Needs } from '../../services';
import type { Cue } from '../cue/cue';
import { linkLoadedRows, normalizeAndCompactGroupOrder } from '../groups/group-order';
import type { CueList, EditStep, ShowModel, ShowWriter, UndoneStep } from '../show';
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

interface RunningStep extends Partial<UndoneStep> {
  readonly step: Step;
}

/** How long the status bar says what was taken back: the cue may be out of sight. */
const SAID_MS = 4000;

export function createShowModel(services: Needs<'log' | 'workspaceWindow'>): ShowModel {
  const state = createShowState();
  const { write } = state;
  const history = new History();
  const { listen, announce } = createAnnouncer(services);
  let running: RunningStep | null = null;
  let gesture: object | undefined;

  /**
   * Runs a step. When something in it fails, the show is as it was before. `remember` gets what the
   * step has changed, and the cues in which `change` itself has written.
   */
  function run<T>(
    { keepOrder }: { keepOrder: boolean },
    change: () => T,
    remember: (ran: RunningStep, written: readonly Cue[]) => void,
  ): T {
    const step = state.begin();
    const own: RunningStep = { step };
    running = own;
    let result: T;
    let written: readonly Cue[];
    try {
      result = change();
      written = [...step.fields.keys()];
      settle(state, step, { keepOrder });
    } catch (error) {
      state.takeBack(step);
      throw error;
    } finally {
      state.end();
      running = null;
    }
    history.keepLists(state.lists);
    remember(own, written);
    announce(changesOf(state, step));
    return result;
  }

  function edit<T>(how: EditStep, change: (write: ShowWriter) => T): T {
    if (!running) {
      return run(
        { keepOrder: false },
        () => edit(how, change),
        ({ step, undo, begunIn }, written) => {
          const entry = undo ? wayBack(step, undo, begunIn) : null;
          if (!entry) return;
          const label = `${entry.label} of ${nameCues(written, step)}`;
          history.push(hasRows(entry) ? entry : { ...entry, label, gesture });
        },
      );
    }
    const { step } = running;
    const { counts } = step;
    if ('undo' in how && how.undo !== false) {
      running.undo ??= how.undo;
      running.begunIn ??= how.begunIn;
    }
    step.counts = !('unsaved' in how);
    try {
      return change(write);
    } finally {
      step.counts = counts;
    }
  }

  /** The entry by which Undo takes the step back; null when it has changed nothing. */
  function wayBack(step: Step, label: string, shown: CueList = step.visible): HistoryEntry | null {
    const fields = changesSince(step.fields);
    const lists = new Map<CueList, RowsChange | null>();
    for (const cue of fields.keys()) {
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
    return { label, shown, lists, fields };
  }

  /** Goes back over a step. What else has changed since stays as it is. */
  function restore(entry: HistoryEntry): void {
    const { shown, lists, fields } = entry;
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

    write.file({ saved: false });
    // Fields may be out of sight: another list would have another cue for GO.
    if (!hasRows(entry)) return;
    const [touched = shown] = lists.keys();
    if (lists.has(shown)) write.visible(shown);
    else if (!lists.has(state.visible)) write.visible(touched);
  }

  function travel(direction: Direction): void {
    const entry = history.next(direction);
    if (entry) {
      run(
        { keepOrder: true },
        () => restore(entry),
        ({ step }) => history.follow(direction, wayBack(step, entry.label)),
      );
    }
    const name = direction === 'undo' ? 'Undo' : 'Redo';
    const said = entry ? `${name}: ${entry.label}` : `Nothing to ${direction}`;
    services.log(said);
    services.workspaceWindow.setTemporaryStatusMessage(said, SAID_MS);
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
    gesture(own, change) {
      const outer = gesture;
      gesture = own;
      try {
        return change();
      } finally {
        gesture = outer;
      }
    },
    giveUp(given) {
      const entries = history.entriesOf(given);
      if (entries.length === 0) return;
      const restoreAll = () => {
        for (const entry of entries) restore(entry);
      };
      run({ keepOrder: true }, restoreAll, () => history.forget(given));
    },
    undoCueEdit: () => travel('undo'),
    redoCueEdit: () => travel('redo'),
  };
}

/** Whether the step has changed rows, and not only what stands in them. */
function hasRows({ lists }: HistoryEntry): boolean {
  return [...lists.values()].some((change) => change !== null);
}

/** What the operator calls these cues, once the step is taken back. */
function nameCues([first, ...others]: readonly Cue[], { fields }: Step): string {
  if (!first || others.length > 0) return countText(others.length + 1, 'cue');
  const { number, name } = { ...first, ...fields.get(first) };
  return number || name;
}
