/** How large the operator may make the panels. All sizes are CSS pixels. */

export type WorkspaceMode = 'edit' | 'show';

/** As it is stored from run to run. */
export interface Layout {
  inspectorHeight: number;
  sidebarWidth: number;
}

export const BOTTOM_PANEL_HEIGHT = 170;
const MOST_OF_WINDOW = 0.55;

/** A double click on the splitter brings these back. */
export const RUNNING_PANEL_WIDTH: Record<WorkspaceMode, number> = { edit: 220, show: 340 };
const SHOW_RUNNING_PANEL_MIN_WIDTH = 310;
const SHOW_RUNNING_PANEL_MAX_WIDTH = 380;

export function clampBottomPanel(height: number, windowHeight: number): number {
  return clamp(height, BOTTOM_PANEL_HEIGHT, Math.round(windowHeight * MOST_OF_WINDOW));
}

/** While the operator drags its edge. */
export function clampRunningPanel(width: number, windowWidth: number, mode: WorkspaceMode): number {
  return mode === 'show'
    ? clamp(width, SHOW_RUNNING_PANEL_MIN_WIDTH, SHOW_RUNNING_PANEL_MAX_WIDTH)
    : clamp(width, RUNNING_PANEL_WIDTH.edit, Math.round(windowWidth * MOST_OF_WINDOW));
}

/** As it comes back later, perhaps in a smaller window: the cue list needs the room. */
export function clampStoredRunningPanel(width: number, windowWidth: number): number {
  return clamp(width, 190, Math.round(windowWidth * 0.35));
}

/** Null for what is no layout. */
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
