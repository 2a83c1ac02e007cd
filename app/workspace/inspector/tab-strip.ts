import { createSignal } from '../../morvane-core/signal';
import type { CueListView } from '../cue-list';
import type { CueSelecting } from '../cue-list/selection/select-cue';
import type { Needs } from '../services';
import { getVisiblePropertyTabsForCue, type PropertiesTab } from './tabs';

/** The tabs of the bottom panel; each area fills its own. */
export interface TabStrip
  extends Pick<CueListView, 'showPropertiesTab' | 'shownTab' | 'onTabShown'> {
  bindTabs(): void;
}

export function createTabStrip(
  services: Needs<'show' | 'editInProgress'>,
  selecting: Pick<CueSelecting, 'preservedTab'>,
): TabStrip {
  const changed = createSignal<[PropertiesTab]>();
  let buttons: readonly HTMLElement[] = [];
  let shown: PropertiesTab = 'basics';

  function tabsOfCue(): readonly PropertiesTab[] {
    const [cue] = services.editInProgress.cues;
    return getVisiblePropertyTabsForCue(cue, cue && selecting.preservedTab(cue));
  }

  function showPropertiesTab(wanted: PropertiesTab): void {
    const tabs = tabsOfCue();
    const before = shown;
    shown = tabs.includes(wanted) ? wanted : 'basics';
    for (const button of buttons) {
      const key = button.dataset.tab;
      const isShown = key === shown;
      button.hidden = !tabs.some((tab) => tab === key);
      button.ariaSelected = String(isShown);
      document.getElementById(`tab-${key}`)?.classList.toggle('is-shown', isShown);
    }
    if (shown !== before) changed.emit(shown);
  }

  const update = () => showPropertiesTab(shown);

  return {
    showPropertiesTab,
    shownTab: () => shown,
    onTabShown: changed.on,
    bindTabs() {
      buttons = [...document.querySelectorAll<HTMLElement>('.properties-tabs [data-tab]')];
      for (const button of buttons) {
        button.addEventListener('click', () =>
          showPropertiesTab(button.dataset.tab as PropertiesTab),
        );
      }
      services.show.onChange((changes) => {
        if (changes.some(({ what }) => what === 'selection' || what === 'lists')) update();
      });
      services.editInProgress.onChange(update);
      update();
    },
  };
}
