/*
 * Switches the workspace between its two modes and keeps the page in step: body classes, panel
 * sizes and pressed buttons. Entering Show mode remembers the chosen panel sizes, and returning to
 * Edit mode hands them back. Each switch first cancels a measurement that is still waiting, so at
 * most one frame is pending, and the shared counters record what became of it.
 */
import type { Clock } from '../../../morvane-core/clock';
import { findElement } from '../../../page/find-element';
import { MorvaneLifecycleDebugCounters as counters } from '../../lifecycle-counters';
import type { Needs } from '../../services';
import type { Panels } from './panels';
import type { Layout, WorkspaceMode } from './sizes';

/** Edit mode is for building the show, Show mode for running it. */
export interface WorkspaceModes {
  workspaceMode(): WorkspaceMode;
  setWorkspaceMode(mode: WorkspaceMode): void;
}

export function createWorkspaceModes(clock: Clock, panels: Panels): WorkspaceModes {
  let mode: WorkspaceMode = 'edit';
  let editLayout: Layout | null = null;
  let cancelFrame: (() => void) | null = null;

  /** Gives the preview its size in Show mode with the next frame, and not while it plays. */
  function measurePreviewSoon(): void {
    counters.workspaceRafScheduled += 1;
    cancelFrame = clock.frame(() => {
      // Cleared first, so a later switch doesn't cancel and count a frame that has already run.
      cancelFrame = null;
      // The result is dropped: asking for it makes the browser work out the layout now.
      findElement('generalPreviewBody').getBoundingClientRect();
      counters.workspaceRafCompleted += 1;
    });
  }

  function cancelMeasuring(): void {
    if (!cancelFrame) return;
    cancelFrame();
    cancelFrame = null;
    counters.workspaceRafCancelled += 1;
  }

  function markButtons(): void {
    for (const one of ['edit', 'show'] as const) {
      const button = findElement(`${one}ModeBtn`);
      button.classList.toggle('active', one === mode);
      button.setAttribute('aria-pressed', String(one === mode));
    }
  }

  return {
    workspaceMode: () => mode,
    setWorkspaceMode(next) {
      cancelMeasuring();
      counters.workspaceModeGeneration += 1;
      const isNew = next !== mode;
      if (isNew) counters.workspaceModeSwitches += 1;
      // Taken only on a real change. A second call for Show mode would otherwise replace the Edit
      // sizes with those dragged in Show mode.
      if (isNew && next === 'show') editLayout = panels.chosen;
      mode = next;
      document.body.classList.toggle('mode-edit', mode === 'edit');
      document.body.classList.toggle('mode-show', mode === 'show');
      if (isNew && mode === 'edit') panels.bringBack(editLayout);
      else panels.fit();
      if (mode === 'show') measurePreviewSoon();
      markButtons();
    },
  };
}

export function setupModeButtons({ workspaceWindow }: Needs<'workspaceWindow'>): void {
  for (const mode of ['edit', 'show'] as const) {
    const button = findElement(`${mode}ModeBtn`);
    button.addEventListener('click', () => workspaceWindow.setWorkspaceMode(mode));
  }
}
