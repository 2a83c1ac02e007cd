import type { Needs } from '../../services';
import { type Cue, getParentGroupInfo, isGroupCue } from '../../show-model';

/** Which group the sequence panel shows. */
export interface SequenceContext {
  /** The group of the shown cue; else the last group, as long as its list is visible. */
  group(): Cue | null;
  /** This child was chosen in the panel: it leads into no other group, though it may be one. */
  keepFor(child: Cue): void;
}

export function createSequenceContext({
  show,
  editInProgress,
}: Needs<'show' | 'editInProgress'>): SequenceContext {
  let group: Cue | null = null;
  let keptFor: Cue | null = null;

  function find(): Cue | null {
    const [cue] = editInProgress.cues;
    const isKept = cue === keptFor && group !== null && show.homeOf(group) === show.visible;
    if (!cue || isKept) return group;
    if (isGroupCue(cue)) return cue;
    return getParentGroupInfo(cue, show.homeOf(cue)?.cues ?? []) ?? group;
  }

  return {
    group() {
      group = find();
      if (group && (show.homeOf(group) !== show.visible || !isGroupCue(group))) group = null;
      return group;
    },
    keepFor(child) {
      keptFor = child;
    },
  };
}
