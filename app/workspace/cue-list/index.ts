import type { PropertiesTab } from '../inspector';
import type { Cue } from '../show-model';
import type { CueWarning } from './problems/warnings';

/** The visible cue list: its rows, what is selected there, and the buttons beside it. */
export interface CueListView {
  /** Brings the list to life, once, when the page starts. */
  bind(): void;

  /**
   * Selects this cue of the visible list alone and brings it into view. Null selects none, unless a
   * show is being played. `preserveTab` is the tab that the cue was chosen in: it stays, also when the
   * cue has no such tab itself.
   */
  selectCue(cue: Cue | null, options?: { preserveTab?: PropertiesTab }): void;
  /** The tab in which the cue was chosen, as long as it is selected. */
  preservedTab(cue: Cue): PropertiesTab | undefined;
  /** Selects the next row that can be seen, upwards with -1. */
  selectVisibleCueByOffset(offset: number): void;
  selectAllVisibleCues(): void;

  /** Counts the cue's Delay In down in its row; null brings back what it is at rest. */
  showDelayIn(cue: Cue, remaining: string | null): void;

  getCueValidationWarnings(cue: Cue): readonly CueWarning[];
  showCueProblemsPanel(): void;
  /** Looks at all cues again, wherever they are shown: devices or settings have changed. */
  checkAgain(): void;
}
