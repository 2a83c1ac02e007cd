import type { MidiDevice } from '../../morvane-core/control/shortcuts';
import type { Cue } from '../show-model';
import type { PropertiesTab } from './tabs';

export type { PropertiesTab } from './tabs';

/** The panel below the list: the tabs of the selected cues. The mixer and the media fill some. */
export interface Inspector {
  /** Brings the panel to life, once, when the page starts. */
  bind(): void;

  /** Shows a tab of the cue; General when it has no such tab. */
  showPropertiesTab(tab: PropertiesTab): void;
  shownTab(): PropertiesTab;
  hasTab(cue: Cue, tab: PropertiesTab): boolean;
  /** Calls the listener when another tab is shown. Returns the function that unsubscribes. */
  onTabShown(listener: (tab: PropertiesTab) => void): () => void;

  /** Draws the fields anew, for news that don't come from the show but from settings and devices. */
  drawSoon(): void;
  stopGeneralPreview(): void;
  refreshNetworkStatusProfiles(): Promise<void>;
  refreshAutomationMidiProfiles(inputs: readonly MidiDevice[]): void;
}
