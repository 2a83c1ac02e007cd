import { normalizeCueDefaults } from './cue-defaults';
import { updateAllGroupDurations } from './durations';
import { normalizeGroupBehaviorPersistence } from './group-mode';
import { linkLoadedRows, normalizeAndCompactGroupOrder } from './group-order';
import { keepSelection } from './selection';
import { type OwnList, type ShowState, type Step, writeFields } from './show-state';

/**
 * Brings the show into order after the last write of a step: fields, rows, group durations and
 * selection. With `keepOrder`, rows stay where the step put them.
 */
export function settle(state: ShowState, step: Step, { keepOrder }: { keepOrder: boolean }): void {
  const { write } = state;
  step.counts = false;
  const touched = new Set<OwnList>();
  for (const cue of step.fields.keys()) {
    const home = state.homeOf(cue);
    if (!home) continue;
    touched.add(home);
    write.cue(cue, normalizeCueDefaults(cue));
    write.cue(cue, normalizeGroupBehaviorPersistence(cue));
  }

  const hasOtherRows = (list: OwnList) => step.lists.get(list)?.rows !== state.rowsOf(list);
  if (state.lists.some(hasOtherRows)) {
    for (const list of state.lists) {
      // A cue stands in one list alone: the one that it was given to last.
      write.rows(
        list,
        list.cues.filter((cue) => state.homeOf(cue) === list),
      );
      if (hasOtherRows(list)) touched.add(list);
    }
  }

  for (const list of touched) {
    // A list that just came keeps its order, too.
    if (keepOrder || !step.lists.has(list)) {
      writeFields(write, linkLoadedRows(list.cues));
    } else {
      const { cues, fields } = normalizeAndCompactGroupOrder(list.cues);
      write.rows(list, cues);
      writeFields(write, fields);
    }
    writeFields(write, updateAllGroupDurations(list.cues));
  }
  for (const list of state.lists) {
    const before = step.lists.get(list)?.rows ?? list.cues;
    list.selection = keepSelection(list.selection, before, list.cues);
  }
  if (step.unsaved) {
    state.file = { ...state.file, saved: false, changes: state.file.changes + 1 };
  }
}
