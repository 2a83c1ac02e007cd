import type { Cue } from '../cue/cue';
import { normalizeCueDefaults } from '../cue/cue-defaults';
import { updateAllGroupDurations } from '../groups/group-lengths';
import { normalizeGroupBehaviorPersistence } from '../groups/group-mode';
import { normalizeAndCompactGroupOrder } from '../groups/group-order';
import { changedRange, isClosed, type RowRange, wholeGroups } from '../lists/row-range';
import { keepSelection, selectVisible } from '../lists/selection';
import { type OwnList, type ShowState, type Step, writeFields } from './show-state';

/** What the place of a row follows from. */
const LINK_FIELDS = ['type', 'parentId', 'level'];

/** With more of them, looking for each takes longer than going through the list. */
const MOST_TOUCHED = 100;

/** Rows that were brought into their normal form. Only what changes in them needs another look. */
const inOrder = new WeakSet<readonly Cue[]>();

/**
 * Brings the show into order after the last write of a step: fields, rows, group durations and
 * selection. With `keepOrder`, rows stay where the step put them.
 */
export function settle(state: ShowState, step: Step, { keepOrder }: { keepOrder: boolean }): void {
  const { write } = state;
  step.counts = false;
  const touched = new Map<OwnList, Cue[]>();
  const regrouped = new Set<OwnList>();
  const folded = new Set<OwnList>();
  for (const [cue, before] of step.fields) {
    const home = state.homeOf(cue);
    if (!home) continue;
    const cues = touched.get(home) ?? [];
    cues.push(cue);
    touched.set(home, cues);
    write.cue(cue, normalizeCueDefaults(cue));
    write.cue(cue, normalizeGroupBehaviorPersistence(cue));
    if (LINK_FIELDS.some((field) => field in before)) regrouped.add(home);
    if ('collapsed' in before) folded.add(home);
  }
  for (const list of state.lists) {
    if (step.lists.get(list)?.rows !== state.rowsOf(list)) regrouped.add(list);
  }

  for (const list of new Set([...touched.keys(), ...regrouped])) {
    const rows = state.rowsOf(list);
    const { from, to } = disturbedRows(step.lists.get(list)?.rows, rows, touched.get(list) ?? []);
    let part = rows.slice(from, to);
    if (regrouped.has(list) && !keepOrder) {
      const { cues, fields } = normalizeAndCompactGroupOrder(part);
      const isRight = fields.size === 0 && !changedRange(part, cues);
      // A list that just came keeps its order, too.
      const keepsOrder = !step.lists.has(list);
      if (!isRight && !keepsOrder) {
        part = [...cues];
        write.rows(list, [...rows.slice(0, from), ...part, ...rows.slice(to)]);
        writeFields(write, fields);
      }
      if (isRight || !keepsOrder) inOrder.add(state.rowsOf(list));
    }
    writeFields(write, updateAllGroupDurations(part));
  }
  state.dropUnchanged(step);
  for (const list of state.lists) {
    const before = step.lists.get(list);
    const rows = state.rowsOf(list);
    const isSettled = before?.rows === rows && before.selection === list.selection;
    if (isSettled && !folded.has(list)) continue;
    list.selection = selectVisible(keepSelection(list.selection, before?.rows ?? rows, rows), rows);
  }
  if (step.unsaved) {
    state.file = { ...state.file, saved: false, changes: state.file.changes + 1 };
  }
}

/** The groups at the top level that an edit can have brought out of order. */
function disturbedRows(
  before: readonly Cue[] | undefined,
  now: readonly Cue[],
  touched: readonly Cue[],
): RowRange {
  const all = { from: 0, to: now.length };
  if (!before || !inOrder.has(before) || touched.length > MOST_TOUCHED) return all;
  const changed = changedRange(before, now);
  const rows = touched.map((cue) => now.indexOf(cue));
  const part = wholeGroups(now, {
    from: Math.min(changed?.from ?? now.length, ...rows),
    to: Math.max(changed?.to ?? 0, ...rows.map((row) => row + 1)),
  });
  return isClosed(now.slice(part.from, part.to)) ? part : all;
}
