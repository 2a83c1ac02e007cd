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
  beginTurn(cue: Cue, list: CueList): Turn;
  /** GO has started the cue: selects what comes next. */
  moveSelection(cue: Cue, turn: Turn, isManual: boolean): void;
  /**
   * The run is over and `next` comes behind it. When that was to follow and didn't, the next GO
   * plays it. When it has followed, the next GO isn't for it any more.
   */
  settleNextGo(run: Run, next: Cue, hasFollowed: boolean): void;
}

/** What a GO has made of the selection. The cues that follow by themselves belong to it as well. */
export interface Turn {
  readonly list: CueList;
  /** The selection has passed over them, since they start by themselves. */
  followers: readonly Cue[];
  /** As GO has left it. Any other is the operator's own. */
  selection: CueSelection;
}

export function createNextGo({ services }: Pick<Engine, 'services'>): NextGo {
  /** GO may leave the selection as it is, at the end of a list. */
  const latest = new WeakMap<CueList, Turn>();

  function isUntouched(turn: Turn): boolean {
    return latest.get(turn.list) === turn && turn.list.selection === turn.selection;
  }

  function select(turn: Turn, cue: Cue | null): void {
    if (!cue || cue === turn.selection.current || !isUntouched(turn)) return;
    const { show } = services;
    show.edit({ unsaved: false }, (write) => write.selection(turn.list, selectOnly(cue)));
    turn.selection = turn.list.selection;
  }

  return {
    beginTurn(cue, list) {
      const turn = { list, followers: getFollowers(cue, list.cues), selection: list.selection };
      latest.set(list, turn);
      return turn;
    },

    moveSelection(cue, turn, isManual) {
      const { cues } = turn.list;
      const next = isManual ? getNextManualGoCue(cue, cues) : getNextFollowCue(cue, cues);
      // It may stand in a folded group.
      select(turn, next && getNextVisibleCue(cues, cues.indexOf(next)));
    },

    settleNextGo({ cue, turn }, next, hasFollowed) {
      if (!turn) return;
      if (!hasFollowed) {
        if (cue.autoFollow || turn.followers.includes(next)) select(turn, next);
      } else if (turn.selection.current === next) {
        const { cues } = turn.list;
        turn.followers = getFollowers(next, cues);
        select(turn, getNextManualGoCue(next, cues));
      }
    },
  };
}
