/** How large the operator may make the panels. All sizes are CSS pixels. */

export type WorkspaceMode = 'edit' | 'show';

/** The layout as it is stored from run to run. */
export interface Layout {
  inspectorHeight: number;
  sidebarWidth: number;
}

/** The usual sizes. A double click on the splitter brings them back. */
export const BOTTOM_PANEL_HEIGHT = 170;
export const RUNNING_PANEL_WIDTH: Record<WorkspaceMode, number> = { edit: 220, show: 340 };

const MOST_OF_WINDOW = 0.55;
/** In the next run the window may be smaller, and the cue list needs the room. */
const MOST_WHEN_STORED = 0.35;
const SHOW_RUNNING_PANEL = { least: 310, most: 380 };
const LEAST_RUNNING_PANEL_WIDTH = 190;
/** Two rows of fields. */
const LEAST_BOTTOM_PANEL_HEIGHT = 96;

/**
 * What no panel takes: the room for GO, Stop and two lines of the log, for the menus, and for rows with
 * their names.
 */
const KEPT = { width: 572, height: 348 };

/** The sizes that panels have in a window of this size when the operator has chosen these. */
export function fitLayout(
  { inspectorHeight, sidebarWidth }: Layout,
  window: { width: number; height: number; mode: WorkspaceMode },
  isStored: boolean,
): Layout {
  const { width, height, mode } = window;
  const highest = Math.max(LEAST_BOTTOM_PANEL_HEIGHT, height - KEPT.height);
  const widest = Math.max(LEAST_RUNNING_PANEL_WIDTH, width - KEPT.width);
  const { least, most } =
    mode === 'show'
      ? SHOW_RUNNING_PANEL
      : isStored
        ? { least: LEAST_RUNNING_PANEL_WIDTH, most: Math.round(width * MOST_WHEN_STORED) }
        : { least: RUNNING_PANEL_WIDTH.edit, most: Math.round(width * MOST_OF_WINDOW) };
  return {
    inspectorHeight: Math.min(
      clamp(inspectorHeight, BOTTOM_PANEL_HEIGHT, Math.round(height * MOST_OF_WINDOW)),
      highest,
    ),
    sidebarWidth: Math.min(clamp(sidebarWidth, least, most), widest),
  };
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
