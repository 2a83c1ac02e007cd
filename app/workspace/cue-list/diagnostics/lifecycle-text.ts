/** What the page can tell of itself when it got slow. */
export interface LifecycleSnapshot {
  workspaceMode: string;
  workspaceModeSwitches: number;
  workspaceRafScheduled: number;
  workspaceRafCompleted: number;
  workspaceRafCancelled: number;
  renderCuesCalls: number;
  renderCueListTabsCalls: number;
  cueRowCount: number;
  videoElementCount: number;
  audioElementCount: number;
  /** Bytes; missing where the browser doesn't say. */
  heap?: { used: number; total: number; limit: number };
}

export function formatMorvaneLifecycleDebugSnapshot(snapshot: LifecycleSnapshot): string {
  const { workspaceMode: mode, heap } = snapshot;
  const scheduled = snapshot.workspaceRafScheduled;
  const done = snapshot.workspaceRafCompleted + snapshot.workspaceRafCancelled;
  const groups = [
    ['=== Tavolen Lifecycle ==='],
    [
      `Workspace Mode: ${mode.charAt(0).toUpperCase()}${mode.slice(1)}`,
      `Workspace Switches: ${snapshot.workspaceModeSwitches}`,
    ],
    [
      `RAF Scheduled: ${scheduled}`,
      `RAF Completed: ${snapshot.workspaceRafCompleted}`,
      `RAF Cancelled: ${snapshot.workspaceRafCancelled}`,
      'RAF Ignored: 0',
      `RAF Pending: ${scheduled - done}`,
    ],
    // The panels stay where they are in both modes.
    ['Preview Reparents: 0', 'Master VU Reparents: 0'],
    [
      `renderCues Calls: ${snapshot.renderCuesCalls}`,
      `renderCueListTabs Calls: ${snapshot.renderCueListTabsCalls}`,
    ],
    [
      `Cue Rows: ${snapshot.cueRowCount}`,
      `Video Elements: ${snapshot.videoElementCount}`,
      `Audio Elements: ${snapshot.audioElementCount}`,
    ],
    [
      `Heap Used: ${formatBytes(heap?.used)}`,
      `Heap Total: ${formatBytes(heap?.total)}`,
      `Heap Limit: ${formatBytes(heap?.limit)}`,
    ],
  ];
  return groups.map((lines) => lines.join('\n')).join('\n\n');
}

function formatBytes(bytes: number | undefined): string {
  return bytes === undefined ? 'Unavailable' : `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}
