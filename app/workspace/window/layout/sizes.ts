/** How large the operator may make the panels. All sizes are CSS pixels. */

export type WorkspaceMode = 'edit' | 'show';

/** The layout as it is stored from run to run. */
export interface Layout {
  inspectorHeight: number;
  sidebarWidth: number;
}

export const BOTTOM_PANEL_HEIGHT = 170;
const MOST_OF_WINDOW = 0.55;

/** The usual widths. A double click on the splitter brings them back. */
export const RUNNING_PANEL_WIDTH: Record<WorkspaceMode, number> = { edit: 220, show: 340 };
const SHOW_RUNNING_PANEL_MIN_WIDTH = 310;
const SHOW_RUNNING_PANEL_MAX_WIDTH = 380;

export function clampBottomPanel(height: number, windowHeight: number): number {
  return clamp(height, BOTTOM_PANEL_HEIGHT, Math.round(windowHeight * MOST_OF_WINDOW));
}

/** The width that the panel may have while the operator drags its edge. */
export function clampRunningPanel(width: number, windowWidth: number, mode: WorkspaceMode): number {
  return mode === 'show'
    ? clamp(width, SHOW_RUNNING_PANEL_MIN_WIDTH, SHOW_RUNNING_PANEL_MAX_WIDTH)
    : clamp(width, RUNNING_PANEL_WIDTH.edit, Math.round(windowWidth * MOST_OF_WINDOW));
}

/**
 * The width with which the panel comes back in the next run. The window may be smaller then, and
 * the cue list needs the room.
 */
export function clampStoredRunningPanel(width: number, windowWidth: number): number {
  return clamp(width, 190, Math.round(windowWidth * 0.35));
}

/** Reads a stored layout; null for a text that is none. */
export function readLayout(text: string | null): Layout | null {
  try {
    const { inspectorHeight, sidebarWidth } = JSON.parse(text ?? '');
    const isWhole = Number.isFinite(inspectorHeight) && Number.isFinite(sidebarWidth);
    return isWhole ? { inspectorHeight, sidebarWidth } : null;
  } catch {
    return null;
  }
}

function clamp(size: number, least: number, most: number): number {
  return Math.max(least, Math.min(size, most));
}
