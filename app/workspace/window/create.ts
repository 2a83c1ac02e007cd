import { createSignal } from '../../morvane-core/signal';
import { bindParts } from '../bind-parts';
import type { Needs } from '../services';
import type { WorkspaceWindow } from '.';
import { getMorvaneLifecycleDebugSnapshot } from './diagnostics/show-diagnostics';
import { createPanels, getSavedLayout } from './layout/panels';
import { setupSplitters } from './layout/splitters';
import { createWorkspaceModes, setupModeButtons } from './layout/workspace-mode';
import { handleCommandKeydown, isCommandKey } from './menu/command-keys';
import { runMorvaneMenuAction } from './menu/menu-actions';
import { bindMenuBar } from './menu/menu-bar';
import { bindMenuKeys, getMenuAction } from './menu/menu-keys';
import { bindPickedFields } from './picked-fields';
import { createConfirmations } from './questions/confirmations';
import { initMorvaneElasticEdgeFeedback } from './scrolling/edge-feedback';
import { setupAutoHideScrollbars } from './scrolling/scrollbars';
import { startStatusClock, startStatusSystemMeter } from './status/clock-and-meter';
import { bindEnabledToggle } from './status/enabled-toggle';
import { createSaveState } from './status/save-state';
import { showStatusCounts, showVersion } from './status/status-bar';
import { showProjectTitle } from './status/window-title';

export function createWorkspaceWindow(
  services: Needs<
    | 'bridge'
    | 'clock'
    | 'settings'
    | 'show'
    | 'playback'
    | 'transport'
    | 'media'
    | 'control'
    | 'cueList'
    | 'workspaceWindow'
    | 'editInProgress'
    | 'log'
  >,
): WorkspaceWindow {
  const { clock } = services;
  const saveState = createSaveState(services);
  const panels = createPanels(() => modes.workspaceMode());
  const modes = createWorkspaceModes(clock, panels);
  const modeChange = createSignal();

  function setWorkspaceMode(mode: Parameters<WorkspaceWindow['setWorkspaceMode']>[0]): void {
    modes.setWorkspaceMode(mode);
    modeChange.emit();
  }

  return {
    bind() {
      bindParts(services.log, [
        ['fields for picking', bindPickedFields],
        ['scrolling', () => initMorvaneElasticEdgeFeedback(clock)],
        ['the scrollbars', () => setupAutoHideScrollbars(clock)],
        ['the clock', () => startStatusClock(services)],
        ['the CPU meter', () => startStatusSystemMeter(services)],
        ['the version', showVersion],
        ['the save state', saveState.startSaveState],
        ['the counts', () => showStatusCounts(services)],
        ['the box "Enabled"', () => bindEnabledToggle(services)],
        ['the title', () => showProjectTitle(services)],
        ['the splitters', () => setupSplitters(clock, panels, modes.workspaceMode)],
        ['the mode buttons', () => setupModeButtons(services)],
        ['Edit mode', () => setWorkspaceMode('edit')],
        ['the layout', () => panels.bringBack(getSavedLayout())],
        ['the size of the window', () => window.addEventListener('resize', panels.fit)],
        ['the menu bar', () => bindMenuBar(services)],
        ['the keys of the menus', () => bindMenuKeys(services)],
      ]);
    },
    confirm: createConfirmations(services),
    showSaveState: saveState.showSaveState,
    setTemporaryStatusMessage: saveState.setTemporaryStatusMessage,
    showWork: saveState.showWork,
    canEditWorkspace: () => modes.workspaceMode() === 'edit',
    onModeChange: modeChange.on,
    setWorkspaceMode,
    runMorvaneMenuAction: (action) => runMorvaneMenuAction(services, action),
    hasCommand: (press) => isCommandKey(press) || getMenuAction(press, false) !== undefined,
    handleCommandKeydown: (event) => handleCommandKeydown(services, event),
    getMorvaneLifecycleDebugSnapshot: () => getMorvaneLifecycleDebugSnapshot(modes.workspaceMode()),
  };
}
