import { normalizeCueDefaults } from './cue-defaults';
import { updateAllGroupDurations } from './durations';
import { normalizeGroupBehaviorPersistence } from './group-mode';
import { normalizeAndCompactGroupOrder } from './group-order';
import { keepSelection } from './selection';
import { type OwnList, type ShowState, type Step, writeFields } from './show-state';

/** What the place of a row follows from. */
const LINK_FIELDS = ['type', 'parentId', 'level'];

/**
 * Brings the show into order after the last write of a step: fields, rows, group durations and
 * selection. With `keepOrder`, rows stay where the step put them.
 */
export function settle(state: ShowState, step: Step, { keepOrder }: { keepOrder: boolean }): void {
  const { write } = state;
  step.counts = false;
  const touched = new Set<OwnList>();
  const regrouped = new Set<OwnList>();
  for (const [cue, before] of step.fields) {
    const home = state.homeOf(cue);
    if (!home) continue;
    touched.add(home);
    write.cue(cue, normalizeCueDefaults(cue));
    write.cue(cue, normalizeGroupBehaviorPersistence(cue));
    if (LINK_FIELDS.some((field) => field in before)) regrouped.add(home);
  }
  for (const list of state.lists) {
    if (step.lists.get(list)?.rows !== state.rowsOf(list)) regrouped.add(list);
  }

  for (const list of regrouped) {
    // A list that just came keeps its order, too.
    if (keepOrder || !step.lists.has(list)) continue;
    const { cues, fields } = normalizeAndCompactGroupOrder(list.cues);
    write.rows(list, cues);
    writeFields(write, fields);
  }
  for (const list of new Set([...touched, ...regrouped])) {
    writeFields(write, updateAllGroupDurations(list.cues));
  }
  state.dropUnchanged(step);
  for (const list of state.lists) {
    const rows = state.rowsOf(list);
    list.selection = keepSelection(list.selection, step.lists.get(list)?.rows ?? rows, rows);
  }
  if (step.unsaved) {
    state.file = { ...state.file, saved: false, changes: state.file.changes + 1 };
  }
}
