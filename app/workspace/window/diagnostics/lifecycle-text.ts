/*
 * Turns a snapshot of the page's counters and measurements into plain text for a person to read.
 * The snapshot type takes over the fields of the counters object and adds what is measured at one
 * moment. The text is built from fixed groups of lines, so a new counter becomes part of the type
 * by itself but appears in the text only when a line is added for it.
 */
import type { MorvaneLifecycleDebugCounters } from '../../lifecycle-counters';

/** What the page can tell of itself when it got slow. */
export interface LifecycleSnapshot extends Readonly<typeof MorvaneLifecycleDebugCounters> {
  workspaceMode: 'edit' | 'show';
  workspaceRafPending: number;
  cueRowCount: number;
  videoElementCount: number;
  audioElementCount: number;
  /** Null where the browser doesn't say. */
  heapUsedBytes: number | null;
  heapTotalBytes: number | null;
  heapLimitBytes: number | null;
}

export function formatMorvaneLifecycleDebugSnapshot(snapshot: LifecycleSnapshot): string {
  const { workspaceMode: mode } = snapshot;
  const groups = [
    ['=== Tavolen Lifecycle ==='],
    [
      `Workspace Mode: ${mode.charAt(0).toUpperCase()}${mode.slice(1)}`,
      `Workspace Switches: ${snapshot.workspaceModeSwitches}`,
    ],
    [
      `RAF Scheduled: ${snapshot.workspaceRafScheduled}`,
      `RAF Completed: ${snapshot.workspaceRafCompleted}`,
      `RAF Cancelled: ${snapshot.workspaceRafCancelled}`,
      `RAF Ignored: ${snapshot.workspaceRafIgnored}`,
      `RAF Pending: ${snapshot.workspaceRafPending}`,
    ],
    [
      `Preview Reparents: ${snapshot.previewReparents}`,
      `Master VU Reparents: ${snapshot.masterVuReparents}`,
    ],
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
      `Heap Used: ${formatBytes(snapshot.heapUsedBytes)}`,
      `Heap Total: ${formatBytes(snapshot.heapTotalBytes)}`,
      `Heap Limit: ${formatBytes(snapshot.heapLimitBytes)}`,
    ],
  ];
  // One line break within a group and two between groups, so a blank line parts them.
  return groups.map((lines) => lines.join('\n')).join('\n\n');
}

/**
 * Only null reads as unavailable: 0 gives "0.0 MB", and 1572864 gives "1.5 MB".
 */
function formatBytes(bytes: number | null): string {
  return bytes === null ? 'Unavailable' : `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}
