import type { KeyPress } from '../../morvane-core/control/keys';
import type { Question } from '../question';
import type { LifecycleSnapshot } from './diagnostics/lifecycle-text';
import type { WorkspaceMode } from './layout/sizes';

/** The window around the show: its menus, panels and status line, and what it asks. */
export interface WorkspaceWindow {
  /** Brings the window to life, once, when the page starts. */
  bind(): void;

  /**
   * Asks the operator, one question at a time. `true` at once when the settings spare the question:
   * what comes right behind the command finds it done.
   */
  confirm(question: Question): true | Promise<boolean>;

  showSaveState(): void;
  /**
   * Shows a text in the place of the save state: for so many milliseconds, whatever is edited
   * meanwhile, or without a time until the show changes. `showSaveState` ends both, whatever text
   * it is; the returned function ends this one alone.
   */
  setTemporaryStatusMessage(message: string, ms?: number): () => void;
  /** Says in place of the save state what goes on, until the returned end. Other texts come before it. */
  showWork(text: string): () => void;

  /** Edit mode is on; in Show mode the list can only be run. */
  canEditWorkspace(): boolean;
  /** Calls the listener when the other mode is on. */
  onModeChange(listener: () => void): void;
  setWorkspaceMode(mode: WorkspaceMode): void;

  /** Runs a menu entry by its name, like "saveAs"; does nothing for one that there isn't. */
  runMorvaneMenuAction(action: string): Promise<void>;
  /** Whether a key runs a menu entry or another command, while nobody is typing. */
  hasCommand(press: KeyPress): boolean;
  /** Runs the command of a key, and keeps the key from anybody else. */
  handleCommandKeydown(event: KeyboardEvent): void;
  /** What happened in this page since it was loaded, for whoever finds out why it got slow. */
  getMorvaneLifecycleDebugSnapshot(): LifecycleSnapshot;
}
