import type { Place } from '../../../page/carry';
import type { Needs } from '../../services';
import type { Cue, CueList } from '../../show-model';
import { listOfTab, tabAt } from './list-tabs';

/** How long rows rest on a tab until its list is shown. */
const HOVER_MS = 500;

/** Rows that may be on their way to another list. Within their own, the cue table moves them. */
export interface TransferDrag {
  /** Whether they would go to another list here. */
  over(place: Place): boolean;
  /** Moves or copies them to the list that they are over. False over their own. */
  drop(place: Place): boolean;
  end(): void;
}

/**
 * Lets rows be dropped on the tab of another list, or rest there until that list is shown and be
 * dropped anywhere on it. The selected rows come along when this cue is among them.
 */
export function beginTransferDrag(
  { show, clock }: Needs<'show' | 'clock'>,
  area: HTMLElement,
  cue: Cue,
): TransferDrag {
  const { visible: source } = show;
  const { cues: selected } = source.selection;
  const cues = selected.includes(cue) ? selected : [cue];
  let rest: { tab: HTMLElement; cancel: () => void } | null = null;
  /** The list that is in sight, since the rows have rested on its tab. */
  let shown = source;

  function showList(list: CueList): void {
    show.edit({ unsaved: false }, (write) => write.visible(list));
  }

  function restOn(tab: HTMLElement | null): void {
    if (rest?.tab === tab) return;
    rest?.cancel();
    rest?.tab.removeAttribute('data-transfer-target');
    rest = null;
    const list = listOfTab({ show }, tab);
    if (!tab || !list || list === source) return;
    tab.setAttribute('data-transfer-target', '');
    const showRested = () => {
      shown = list;
      showList(list);
    };
    rest = { tab, cancel: clock.after(HOVER_MS, showRested) };
  }

  function destinationAt(place: Place): CueList | null {
    if (!(place.target instanceof Element && area.contains(place.target))) return null;
    const list = listOfTab({ show }, tabAt(place)) ?? shown;
    return list === source ? null : list;
  }

  return {
    over(place) {
      restOn(tabAt(place));
      return destinationAt(place) !== null;
    },
    drop(place) {
      const destination = destinationAt(place);
      if (!destination) return false;
      show.transferCues(source, destination, cues, place.ctrlKey ? 'copy' : 'move');
      return true;
    },
    end() {
      restOn(null);
      // A drop shows the list that it goes to. When the drag is given up, GO goes on in its own list.
      if (shown !== source && show.visible === shown) showList(source);
    },
  };
}
