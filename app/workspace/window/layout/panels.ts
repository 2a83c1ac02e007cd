import { clampBottomPanel, clampStoredRunningPanel, type Layout, readLayout } from './sizes';

const KEY = 'morvane-layout';
/** Where older versions of the program kept the layout. */
const FORMER_KEY = 'pirlane-layout';

const root = () => document.documentElement;

export function setBottomPanelHeight(height: number): void {
  root().style.setProperty('--morvane-bottom-panel-height', `${height}px`);
}

export function setRunningPanelWidth(width: number): void {
  root().style.setProperty('--morvane-running-panel-width', `${width}px`);
}

/** The panels as they are now. The lower one keeps its height while Show mode hides it. */
export function getCurrentLayout(): Layout {
  const height = getComputedStyle(root()).getPropertyValue('--morvane-bottom-panel-height');
  const running = document.querySelector<HTMLElement>('.active-panel');
  return {
    inspectorHeight: Math.round(Number.parseFloat(height)),
    sidebarWidth: running?.offsetWidth ?? 0,
  };
}

/** Brings the panels back to sizes of Edit mode, as far as the window has room for them. */
export function applyLayout(layout: Layout | null): void {
  if (layout?.inspectorHeight) {
    setBottomPanelHeight(clampBottomPanel(layout.inspectorHeight, innerHeight));
  }
  if (layout?.sidebarWidth) {
    setRunningPanelWidth(clampStoredRunningPanel(layout.sidebarWidth, innerWidth));
  }
}

export function getSavedLayout(): Layout | null {
  return readLayout(localStorage.getItem(KEY) ?? localStorage.getItem(FORMER_KEY));
}

export function saveLayout(): void {
  try {
    localStorage.setItem(KEY, JSON.stringify(getCurrentLayout()));
  } catch (error) {
    console.warn('Unable to save layout', error);
  }
}
