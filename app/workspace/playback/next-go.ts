import {
  type Cue,
  type CueList,
  type CueSelection,
  getFollowers,
  getNextCueBehind,
  getNextFollowCue,
  getNextManualGoCue,
  getNextVisibleCue,
  isPlayableCue,
  selectOnly,
} from '../show-model';
import type { Engine } from './engine';
import type { GoContext } from './go';
import type { Run } from './run/run';

/**
 * Keeps the selection on the cue that the next GO is to play. Nothing else in playback moves it there:
 * what starts by itself, by a rule or by a Play cue leaves the operator's choice alone.
 */
export interface NextGo {
  /**
   * The cue is about to start: remembers what will follow by itself. Null when this start leaves the
   * next GO as it is.
   */
  beginAdvance(cue: Cue, how: GoContext): Advance | null;
  /** GO has started the cue: selects what comes next. */
  moveSelection(cue: Cue, advance: Advance): void;
  /**
   * GO has played nothing, since the cue runs already, is switched off or holds nothing to play:
   * selects what comes behind it, if its start had moved the selection. A cue that ran when the
   * operator clicked on it is to go on, however often GO is pressed.
   */
  passOver(cue: Cue, how: GoContext): void;
  /**
   * The run is over and `next` comes behind it. When that was to follow and didn't, the next GO
   * plays it. When it has followed, the next GO isn't for it any more.
   */
  settleNextGo(run: Run, next: Cue, hasFollowed: boolean): void;
  /** Whether GO has come to the end of the list and stays on what it has played. */
  isAtEnd(list: CueList): boolean;
}

/** What a GO has made of the selection. The cues that follow by themselves belong to it as well. */
export interface Advance {
  readonly list: CueList;
  /** The operator pressed GO, and didn't have a peer name the cue. */
  readonly isManual: boolean;
  /** The selection has passed over them, since they start by themselves. */
  followers: readonly Cue[];
  /** As GO has left it. Any other is the operator's own. */
  selection: CueSelection;
}

export function createNextGo(engine: Engine): NextGo {
  const { services } = engine;
  /** GO may leave the selection as it is, at the end of a list. */
  const latest = new WeakMap<CueList, Advance>();
  /** The selections on which GO has stayed at the end of a list. */
  const atEnd = new WeakSet<CueSelection>();

  function isUntouched(advance: Advance): boolean {
    return latest.get(advance.list) === advance && advance.list.selection === advance.selection;
  }

  function select(advance: Advance, cue: Cue | null): void {
    if (!cue || cue === advance.selection.current || !isUntouched(advance)) return;
    const { show } = services;
    show.edit({ unsaved: false }, (write) => write.selection(advance.list, selectOnly(cue)));
    advance.selection = advance.list.selection;
  }

  /**
   * A Play cue leads on only where the list ended behind it: nothing else is left for the GO that it
   * came from.
   */
  function leadsOn({ cue, advance }: Run, list: CueList): boolean {
    const isFromGo = advance?.list === list && isUntouched(advance);
    return isFromGo && getNextManualGoCue(cue, list.cues) === null;
  }

  function beginAdvance(cue: Cue, how: GoContext): Advance | null {
    const { show } = services;
    const { startedBy, suppressSelectionAdvance, triggerSource } = how;
    const list = show.homeOf(cue);
    if (!list || suppressSelectionAdvance) return null;
    if (startedBy ? !leadsOn(startedBy, list) : list !== show.visible) return null;
    // Pressed once more at the end of a list, GO starts nothing, and what it has begun still holds.
    const begun = engine.getActiveCue(cue)?.advance;
    if (begun && isUntouched(begun)) return begun;
    const advance = {
      list,
      isManual: startedBy?.advance?.isManual ?? triggerSource === 'manual',
      followers: getFollowers(cue, list.cues),
      selection: list.selection,
    };
    latest.set(list, advance);
    return advance;
  }

  function moveSelection(cue: Cue, advance: Advance): void {
    const { cues } = advance.list;
    const next = advance.isManual ? getNextManualGoCue(cue, cues) : getNextFollowCue(cue, cues);
    // It may stand in a folded group.
    const visible = next && getNextVisibleCue(cues, cues.indexOf(next));
    const { current } = advance.selection;
    // At the end of the list GO stays on what it has played, also when that stood behind a section.
    select(advance, visible ?? (current && isPlayableCue(current) ? current : cue));
    if (!visible) atEnd.add(advance.selection);
  }

  /** The operator has clicked on the cue since it was started. */
  function isChosenSince({ cue, startedAt }: Run): boolean {
    const selection = services.show.homeOf(cue)?.selection;
    return selection?.current === cue && services.cueList.chosenAt(selection) > startedAt;
  }

  return {
    isAtEnd: ({ selection }) => atEnd.has(selection),
    beginAdvance,

    moveSelection,

    passOver(cue, how) {
      const run = engine.getActiveCue(cue);
      if (run && how.triggerSource === 'manual' && isChosenSince(run)) return;
      const advance = beginAdvance(cue, how);
      if (!advance) return;
      if (run) {
        run.advance = advance;
        moveSelection(cue, advance);
      } else {
        // Nothing follows a cue that doesn't play.
        select(advance, getNextCueBehind(cue, advance.list.cues));
      }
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
