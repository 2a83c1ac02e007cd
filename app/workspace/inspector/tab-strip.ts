/*
 * Keeps which tab of the bottom panel is shown, and fits the buttons and panels to the cue being
 * edited. Clicks, changes of the show and changes of the edit all end in showPropertiesTab, which
 * tells its listeners when the tab has become another one. Until bindTabs has run there are no
 * buttons, and a call changes just the remembered tab.
 */
import { createSignal } from '../../morvane-core/signal';
import type { Needs } from '../services';
import type { Inspector } from '.';
import { getVisiblePropertyTabsForCue, type PropertiesTab } from './tabs';

/** The tabs of the bottom panel; each area fills its own. */
export interface TabStrip
  extends Pick<Inspector, 'showPropertiesTab' | 'shownTab' | 'hasTab' | 'onTabShown'> {
  bindTabs(): void;
}

export function createTabStrip(services: Needs<'show' | 'cueList' | 'editInProgress'>): TabStrip {
  const changed = createSignal<[PropertiesTab]>();
  let buttons: readonly HTMLElement[] = [];
  let shown: PropertiesTab = 'basics';

  // With several cues in the edit, the first one decides.
  function tabsOfCue(): readonly PropertiesTab[] {
    const [cue] = services.editInProgress.cues;
    return getVisiblePropertyTabsForCue(cue, cue && services.cueList.preservedTab(cue));
  }

  function showPropertiesTab(wanted: PropertiesTab): void {
    const tabs = tabsOfCue();
    const before = shown;
    // A tab that the cue lacks gives way to 'basics', and the earlier wish is forgotten: going
    // from 'levels' to a group and back leaves 'basics' shown.
    shown = tabs.includes(wanted) ? wanted : 'basics';
    for (const button of buttons) {
      const key = button.dataset.tab;
      const isShown = key === shown;
      button.hidden = !tabs.some((tab) => tab === key);
      button.ariaSelected = String(isShown);
      document.getElementById(`tab-${key}`)?.classList.toggle('is-shown', isShown);
    }
    // Comes after the loop, so that listeners find the panels already switched.
    if (shown !== before) changed.emit(shown);
  }

  const update = () => showPropertiesTab(shown);

  return {
    showPropertiesTab,
    shownTab: () => shown,
    // Goes by the type alone, without the tab that the cue list preserves.
    hasTab: (cue, tab) => getVisiblePropertyTabsForCue(cue).includes(tab),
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
