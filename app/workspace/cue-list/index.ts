import type { MidiDevice } from '../../morvane-core/control/shortcuts';
import type { PropertiesTab } from '../inspector/tabs';
import type { Question } from '../question';
import type { Cue } from '../show-model';
import type { LifecycleSnapshot } from '../window/diagnostics/lifecycle-text';
import type { CueWarning } from './problems/warnings';

export type { PropertiesTab } from '../inspector/tabs';

/** The window around the show: what is selected, asked and shown. */
export interface CueListView extends CueListBindings {
  /**
   * Selects this cue of the visible list alone, or none, and brings it into view. `preserveTab` is
   * the tab that it was chosen in: it stays, also when the cue has no such tab itself.
   */
  selectCue(cue: Cue | null, options?: { preserveTab?: PropertiesTab }): void;
  /** Selects the next row that can be seen, upwards with -1. */
  selectVisibleCueByOffset(offset: number): void;
  selectAllVisibleCues(): void;

  /** Shows a tab of the cue; General when it has no such tab. */
  showPropertiesTab(tab: PropertiesTab): void;
  shownTab(): PropertiesTab;
  /** Calls the listener when another tab is shown. Returns the function that unsubscribes. */
  onTabShown(listener: (tab: PropertiesTab) => void): () => void;

  /** Counts the cue's Delay In down in its row; null brings back what it is at rest. */
  showDelayIn(cue: Cue, remaining: string | null): void;

  getCueValidationWarnings(cue: Cue): readonly CueWarning[];
  showCueProblemsPanel(): void;

  stopGeneralPreview(): void;
  refreshNetworkStatusProfiles(): Promise<void>;
  refreshAutomationMidiProfiles(inputs: readonly MidiDevice[]): void;

  showSaveState(): void;
  /**
   * Shows a text in the place of the save state: for so many milliseconds, whatever is edited
   * meanwhile, or without a time until the show changes. `showSaveState` ends both, whatever text
   * it is; the returned function ends this one alone.
   */
  setTemporaryStatusMessage(message: string, ms?: number): () => void;

  /** Whether GO would play something. */
  isGoButtonAvailable(): boolean;

  /**
   * Asks the operator, one question at a time. `true` at once when the settings spare the question:
   * what comes right behind the command finds it done.
   */
  confirm(question: Question): true | Promise<boolean>;

  /** Edit mode is on; in Show mode the list can only be run. */
  canEditWorkspace(): boolean;
  setWorkspaceMode(mode: 'edit' | 'show'): void;
  /** Brings the panels to the sizes that they had last time. */
  applySavedLayout(): void;

  /** Shows the sound devices that there are now: the cue's, and which cues lack theirs. */
  refreshAudioRoutingControls(): void;
  /** What happened in this page since it was loaded, for whoever finds out why it got slow. */
  getMorvaneLifecycleDebugSnapshot(): LifecycleSnapshot;
  /** Runs the command of a key, and keeps the key from anybody else. */
  handleCommandKeydown(event: KeyboardEvent): void;
}

/** Each of these brings a part of the page to life, once, when the page starts. */
export interface CueListBindings {
  initCueListTabs(): void;
  bindInspector(): void;
  bindPickedFields(): void;
  initMorvaneElasticEdgeFeedback(): void;
  setupAutoHideScrollbars(): void;
  setupCueListEmptySelectionClear(): void;
  setupEmptyImportCard(): void;
  setupMediaDragDrop(): void;
  setupMorvaneCustomMenu(): void;
  setupSplitters(): void;
  setupModeButtons(): void;
  setupStatusBarControls(): void;
  startStatusClock(): void;
  startStatusSystemMeter(): void;
}
