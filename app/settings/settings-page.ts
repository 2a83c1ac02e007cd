import type { TemplateResult } from 'lit-html';
import type { Clock } from '../morvane-core/clock';
import type { Scope } from '../morvane-core/scope';
import type { Save } from './save';
import type { Setting } from './setting';
import type { WorkingCopy } from './working-copy';

/** One page of the window, as the frame shows it. */
export interface SettingsPage {
  /** Also its entry in the tree. */
  title: string;
  /** What stands behind the title in the trail above the page. */
  topic: string;
  /** One line below the title. */
  about: string;
  /** Draws what the page knows, and changes nothing. */
  draw(): TemplateResult;
  /**
   * The page came into view. What it starts here goes into `shown`, which ends when the operator
   * leaves the page or the window goes.
   */
  show?(shown: Scope): void;
  /** Ctrl+D, while no text is being written. */
  duplicate?(): void;
}

/** What the window gives to each of its pages. */
export interface PageNeeds {
  bridge: PageBridge;
  clock: Clock;
  copy: WorkingCopy;
  setting: Setting;
  save: Save;
  /** What was saved applies now everywhere, in the network too. */
  onApplied(listener: () => void): () => void;
  /** For what isn't in the working copy: has the shown page drawn anew on the next frame. */
  redraw(): void;
  /** Ends when the window goes. */
  windowScope: Scope;
}
