import {
  type Cue,
  type CueList,
  type CueSelection,
  getFollowers,
  getNextFollowCue,
  getNextManualGoCue,
  getNextVisibleCue,
  selectOnly,
} from '../show-model';
import type { Engine } from './engine';
import type { Run } from './run/run';

/** Keeps the selection on the cue that the next GO is to play. */
export interface NextGo {
  /** GO is about to start the cue: remembers what will follow by itself. */
  beginAdvance(cue: Cue, list: CueList): Advance;
  /** GO has started the cue: selects what comes next. */
  moveSelection(cue: Cue, advance: Advance, isManual: boolean): void;
  /**
   * The run is over and `next` comes behind it. When that was to follow and didn't, the next GO
   * plays it. When it has followed, the next GO isn't for it any more.
   */
  settleNextGo(run: Run, next: Cue, hasFollowed: boolean): void;
}

/** What a GO has made of the selection. The cues that follow by themselves belong to it as well. */
export interface Advance {
  readonly list: CueList;
  /** The selection has passed over them, since they start by themselves. */
  followers: readonly Cue[];
  /** As GO has left it. Any other is the operator's own. */
  selection: CueSelection;
}

export function createNextGo({ services }: Pick<Engine, 'services'>): NextGo {
  /** GO may leave the selection as it is, at the end of a list. */
  const latest = new WeakMap<CueList, Advance>();

  function isUntouched(advance: Advance): boolean {
    return latest.get(advance.list) === advance && advance.list.selection === advance.selection;
  }

  function select(advance: Advance, cue: Cue | null): void {
    if (!cue || cue === advance.selection.current || !isUntouched(advance)) return;
    const { show } = services;
    show.edit({ unsaved: false }, (write) => write.selection(advance.list, selectOnly(cue)));
    advance.selection = advance.list.selection;
  }

  return {
    beginAdvance(cue, list) {
      const advance = { list, followers: getFollowers(cue, list.cues), selection: list.selection };
      latest.set(list, advance);
      return advance;
    },

    moveSelection(cue, advance, isManual) {
      const { cues } = advance.list;
      const next = isManual ? getNextManualGoCue(cue, cues) : getNextFollowCue(cue, cues);
      // It may stand in a folded group.
      select(advance, next && getNextVisibleCue(cues, cues.indexOf(next)));
    },

    settleNextGo({ cue, advance }, next, hasFollowed) {
      if (!advance) return;
      if (!hasFollowed) {
        if (cue.autoFollow || advance.followers.includes(next)) select(advance, next);
      } else if (advance.selection.current === next) {
        const { cues } = advance.list;
        advance.followers = getFollowers(next, cues);
        select(advance, getNextManualGoCue(next, cues));
      }
    },
  };
}
