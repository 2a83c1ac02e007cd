import {
  BOTTOM_PANEL_HEIGHT,
  fitLayout,
  type Layout,
  RUNNING_PANEL_WIDTH,
  readLayout,
  type WorkspaceMode,
} from './sizes';

const KEY = 'morvane-layout';
/** Where older versions of the program kept the layout. */
const FORMER_KEY = 'pirlane-layout';

/**
 * The panels around the cue list. They have the sizes that the operator chose as long as the window
 * has room for these.
 */
export interface Panels {
  readonly chosen: Layout;
  readonly shown: Layout;
  /** The operator drags an edge: the panel takes this size, as far as it may. */
  drag(panel: keyof Layout, size: number): void;
  /** Brings sizes of Edit mode back. */
  bringBack(layout: Layout | null): void;
  /** The window has another size now, or the workspace another mode. */
  fit(): void;
}

export function createPanels(mode: () => WorkspaceMode): Panels {
  let chosen: Layout = {
    inspectorHeight: BOTTOM_PANEL_HEIGHT,
    sidebarWidth: RUNNING_PANEL_WIDTH.edit,
  };
  let isStored = true;

  function shown(): Layout {
    const window = { width: innerWidth, height: innerHeight, mode: mode() };
    return fitLayout(chosen, window, isStored);
  }

  function fit(): void {
    const { inspectorHeight, sidebarWidth } = shown();
    const { style } = document.documentElement;
    style.setProperty('--morvane-bottom-panel-height', `${inspectorHeight}px`);
    style.setProperty('--morvane-running-panel-width', `${sidebarWidth}px`);
  }

  return {
    get chosen() {
      return chosen;
    },
    get shown() {
      return shown();
    },
    drag(panel, size) {
      chosen = { ...chosen, [panel]: size };
      if (panel === 'sidebarWidth') isStored = false;
      chosen = { ...chosen, [panel]: shown()[panel] };
      fit();
    },
    bringBack(layout) {
      if (layout?.inspectorHeight) chosen = { ...chosen, inspectorHeight: layout.inspectorHeight };
      if (layout?.sidebarWidth) chosen = { ...chosen, sidebarWidth: layout.sidebarWidth };
      isStored = true;
      fit();
    },
    fit,
  };
}

export function getSavedLayout(): Layout | null {
  return readLayout(localStorage.getItem(KEY) ?? localStorage.getItem(FORMER_KEY));
}

export function saveLayout(layout: Layout): void {
  try {
    localStorage.setItem(KEY, JSON.stringify(layout));
  } catch (error) {
    console.warn('Unable to save layout', error);
  }
}
