import type { Needs } from '../../services';
import { type Cue, getParentGroupInfo, isGroupCue } from '../../show-model';

/** Which group the sequence panel shows. */
export interface SequenceContext {
  /** The group of the shown cue; else the last group, as long as its list is visible. */
  group(): Cue | null;
}

export function createSequenceContext({
  show,
  cueList,
  editInProgress,
}: Needs<'show' | 'cueList' | 'editInProgress'>): SequenceContext {
  let group: Cue | null = null;

  function find(): Cue | null {
    const [cue] = editInProgress.cues;
    if (!cue) return group;
    // What was chosen in the panel leads into no other group, though it may be one itself.
    const isChosenHere = cueList.preservedTab(cue) === 'timeline';
    if (isChosenHere && group && show.homeOf(group) === show.visible) return group;
    if (isGroupCue(cue)) return cue;
    return getParentGroupInfo(cue, show.homeOf(cue)?.cues ?? []) ?? group;
  }

  return {
    group() {
      group = find();
      if (group && (show.homeOf(group) !== show.visible || !isGroupCue(group))) group = null;
      return group;
    },
  };
}
