import { errorText } from '../../morvane-core/error-text';
import type { Needs } from '../services';
import type { Cue, CueFields } from './cue';
import { normalizeCueDefaults } from './cue-defaults';
import { updateAllGroupDurations } from './durations';
import { normalizeGroupBehaviorPersistence } from './group-mode';
import { normalizeAndCompactGroupOrder } from './group-order';
import {
  type Direction,
  History,
  type HistoryEntry,
  type RowsChange,
  restoreRows,
} from './history';
import { keepSelection, NOTHING_SELECTED } from './selection';
import type { CueList, CueSelection, ShowChange, ShowModel, ShowWriter } from './show';
import { getProjectNameFromPath, type ShowFile } from './show-file';
import { forgetStoredText } from './stored-cue';

/** A list as the model itself writes it. */
interface OwnList extends CueList {
  name: string;
  readonly cues: Cue[];
  selection: CueSelection;
}

/** The step that runs, and the show as it was before. */
interface Step {
  readonly lists: ReadonlyMap<
    OwnList,
    { name: string; rows: readonly Cue[]; selection: CueSelection }
  >;
  readonly active: OwnList;
  readonly file: ShowFile;
  /** The fields that changed, as they were. */
  readonly fields: Map<Cue, Record<string, unknown>>;
  label: string;
  /** What is written now is the operator's change. */
  counts: boolean;
  unsaved: boolean;
  reselected: boolean;
  /** Undo and redo leave rows where they put them. */
  readonly restores: boolean;
}

export function createShowModel(services: Needs<'log'>): ShowModel {
  let lists: readonly OwnList[] = [
    { id: 'cl_1', name: 'Main Cue List', cues: [], selection: NOTHING_SELECTED },
  ];
  let active = lists[0] as OwnList;
  let file: ShowFile = { path: null, name: 'Untitled', saved: true, changes: 0, replacing: false };

  let running: Step | null = null;
  const history = new History();
  const listeners = new Set<(changes: readonly ShowChange[]) => void>();
  const announcements: ShowChange[][] = [];
  let announcing = false;

  /** Where each cue stands. */
  const homes = new WeakMap<Cue, OwnList>();
  /** A list's rows as they are now, in an array that never changes. */
  const snapshots = new WeakMap<OwnList, readonly Cue[]>();

  function rowsOf(list: OwnList): readonly Cue[] {
    const known = snapshots.get(list);
    if (known) return known;
    const rows = [...list.cues];
    snapshots.set(list, rows);
    return rows;
  }

  function begin(restores: boolean): Step {
    return {
      lists: new Map(
        lists.map((list) => [
          list,
          { name: list.name, rows: rowsOf(list), selection: list.selection },
        ]),
      ),
      active,
      file,
      fields: new Map(),
      label: '',
      counts: true,
      unsaved: false,
      reselected: false,
      restores,
    };
  }

  /** The step that may write now. */
  function step(): Step {
    if (!running) throw new Error('The show can only be changed while its edit runs.');
    return running;
  }

  function changed(): void {
    if (step().counts) step().unsaved = true;
  }

  const write: ShowWriter = {
    cue(cue, fields) {
      const record = cue as Record<string, unknown>;
      for (const [name, value] of Object.entries(fields)) {
        if (Object.is(record[name], value)) continue;
        const before = step().fields.get(cue) ?? {};
        if (!(name in before)) before[name] = record[name];
        step().fields.set(cue, before);
        if (value === undefined) delete record[name];
        else record[name] = value;
        forgetStoredText(cue);
        changed();
      }
    },

    rows(list, cues) {
      const own = list as OwnList;
      const before = rowsOf(own);
      const rows = [...new Set(cues)];
      if (rows.length === before.length && rows.every((cue, row) => cue === before[row])) return;
      changed();
      snapshots.set(own, rows);
      own.cues.length = 0;
      for (const cue of before) if (homes.get(cue) === own) homes.delete(cue);
      for (const cue of rows) {
        homes.set(cue, own);
        own.cues.push(cue);
      }
    },

    selection(list, selection) {
      (list as OwnList).selection = selection;
      step().reselected = true;
    },

    lists(next) {
      if (next.length === 0) throw new Error('A show has at least one cue list.');
      changed();
      const known = new Set(lists);
      lists = [...next] as OwnList[];
      for (const list of lists) {
        if (!known.has(list)) for (const cue of list.cues) homes.set(cue, list);
      }
      if (!lists.includes(active)) active = lists[0] as OwnList;
    },

    name(list, name) {
      if (name === list.name) return;
      changed();
      (list as OwnList).name = name;
    },

    active(list) {
      step();
      if (lists.includes(list as OwnList)) active = list as OwnList;
    },

    file(fields) {
      step();
      const next = { ...file, ...fields };
      const changes = file.changes + (fields.saved === false ? 1 : 0);
      file = { ...next, name: getProjectNameFromPath(next.path), changes };
    },
  };

  /** Brings the show into order after the last write. */
  function settle(step: Step): void {
    step.counts = false;
    const touched = new Set<OwnList>();
    for (const cue of step.fields.keys()) {
      const home = homes.get(cue);
      if (!home) continue;
      touched.add(home);
      write.cue(cue, normalizeCueDefaults(cue));
      write.cue(cue, normalizeGroupBehaviorPersistence(cue));
    }
    if (lists.some((list) => step.lists.get(list)?.rows !== rowsOf(list))) {
      for (const list of lists) {
        // A cue stands in one list alone: the one that it was given to last.
        const own = list.cues.filter((cue) => homes.get(cue) === list);
        write.rows(list, own);
        if (step.lists.get(list)?.rows !== rowsOf(list)) touched.add(list);
      }
    }
    for (const list of lists) {
      if (touched.has(list)) {
        if (step.lists.has(list) && !step.restores) arrange(list);
        writeAll(updateAllGroupDurations(list.cues));
      }
      list.selection = keepSelection(
        list.selection,
        step.lists.get(list)?.rows ?? list.cues,
        list.cues,
      );
    }
    if (step.unsaved) file = { ...file, saved: false, changes: file.changes + 1 };
  }

  function arrange(list: OwnList): void {
    const arranged = normalizeAndCompactGroupOrder(list.cues);
    write.rows(list, arranged.cues);
    writeAll(arranged.fields);
  }

  function writeAll(changes: ReadonlyMap<Cue, CueFields>): void {
    for (const [cue, fields] of changes) write.cue(cue, fields);
  }

  /** A step that fails leaves the show as it was. */
  function takeBack(step: Step): void {
    for (const [cue, fields] of step.fields) write.cue(cue, fields);
    lists = [...step.lists.keys()];
    for (const [list, { name, rows, selection }] of step.lists) {
      write.rows(list, rows);
      list.name = name;
      list.selection = selection;
    }
    active = step.active;
    file = step.file;
  }

  /** Null when there is nothing to take back. */
  function wayBack(step: Step, label: string): HistoryEntry | null {
    const touched = new Map<CueList, RowsChange | null>();
    for (const cue of step.fields.keys()) {
      const home = homes.get(cue);
      if (home) touched.set(home, null);
    }
    for (const list of lists) {
      const before = step.lists.get(list);
      const after = rowsOf(list);
      if (before && before.rows !== after) {
        touched.set(list, { before: before.rows, after, selection: before.selection });
      }
    }
    if (touched.size === 0) return null;
    return { label, shown: step.active, lists: touched, fields: step.fields };
  }

  function changesOf(step: Step): ShowChange[] {
    const changes: ShowChange[] = [];
    const isReordered = lists.length !== step.lists.size || active !== step.active;
    const before = [...step.lists];
    if (isReordered || lists.some((l, i) => l !== before[i]?.[0] || l.name !== before[i][1].name)) {
      changes.push({ what: 'lists' });
    }
    for (const list of lists) {
      if (step.lists.get(list)?.rows !== rowsOf(list)) changes.push({ what: 'rows', list });
    }
    for (const cue of step.fields.keys()) {
      const list = homes.get(cue);
      if (list) changes.push({ what: 'cue', list, cue });
    }
    const wasSelected = step.lists.get(active)?.selection;
    if (step.reselected || active !== step.active || wasSelected !== active.selection) {
      changes.push({ what: 'selection' });
    }
    if (file !== step.file) changes.push({ what: 'file' });
    return changes;
  }

  /** What a listener changes waits until all have heard what was before. */
  function announce(changes: ShowChange[]): void {
    if (changes.length > 0) announcements.push(changes);
    if (announcing) return;
    announcing = true;
    for (let next = announcements.shift(); next; next = announcements.shift()) {
      for (const listener of [...listeners]) {
        try {
          listener(next);
        } catch (error) {
          services.log(`A view of the show failed: ${errorText(error)}`);
        }
      }
    }
    announcing = false;
  }

  /** Runs one whole step; `remember` gets its way back. */
  function run<T>(restores: boolean, change: () => T, remember: (step: Step) => void): T {
    const step = begin(restores);
    running = step;
    let result: T;
    try {
      result = change();
      settle(step);
    } catch (error) {
      takeBack(step);
      throw error;
    } finally {
      running = null;
    }
    if (lists.some((list) => !step.lists.has(list)) || lists.length < step.lists.size) {
      history.keepLists(lists);
    }
    remember(step);
    announce(changesOf(step));
    return result;
  }

  function edit<T>(
    { undo = '', unsaved }: { undo?: string; unsaved?: false },
    change: (write: ShowWriter) => T,
  ): T {
    const counted = () => {
      const outer = step();
      const { counts } = outer;
      outer.label ||= undo;
      outer.counts = unsaved !== false;
      try {
        return change(write);
      } finally {
        outer.counts = counts;
      }
    };
    if (running) return counted();
    return run(false, counted, (step) => {
      const entry = step.label ? wayBack(step, step.label) : null;
      if (entry) history.push(entry);
    });
  }

  /** Goes back over a step. What else has changed since stays as it is. */
  function restore({ shown, lists: touched, fields }: HistoryEntry): void {
    for (const [list, change] of touched) {
      if (!change) continue;
      const { rows, since } = restoreRows(change, list.cues);
      const rest = normalizeAndCompactGroupOrder(since);
      write.rows(list, [...rows, ...rest.cues]);
      writeAll(rest.fields);
      write.selection(list, change.selection);
    }
    writeAll(fields);
    if (touched.has(shown)) write.active(shown);
    else if (!touched.has(active)) for (const list of touched.keys()) write.active(list);
    changed();
  }

  function travel(direction: Direction, backLabel: string): HistoryEntry | undefined {
    const entry = history.next(direction);
    if (entry) {
      run(
        true,
        () => restore(entry),
        (step) => history.turn(direction, wayBack(step, backLabel)),
      );
    }
    return entry;
  }

  return {
    get lists() {
      return lists;
    },
    get active() {
      return active;
    },
    get file() {
      return file;
    },
    edit,
    onChange(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    undoCueEdit() {
      const entry = travel('undo', 'Redo');
      services.log(entry ? `Undo: ${entry.label}` : 'Nothing to undo');
    },
    redoCueEdit() {
      services.log(travel('redo', 'Undo') ? 'Redo' : 'Nothing to redo');
    },
  };
}
