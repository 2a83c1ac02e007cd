import type { Clock } from '../../../morvane-core/clock';
import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';
import { followPointer } from '../../../page/pointer-drag';
import { getCurrentLayout, saveLayout, setBottomPanelHeight, setRunningPanelWidth } from './panels';
import {
  BOTTOM_PANEL_HEIGHT,
  clampBottomPanel,
  clampRunningPanel,
  RUNNING_PANEL_WIDTH,
  type WorkspaceMode,
} from './sizes';

/** What a splitter resizes. */
interface Panel {
  size(): number;
  resize(size: number): void;
  /** The size of the panel when its edge is dragged to the pointer, up to a constant. */
  sizeAt(pointer: PointerEvent): number;
  clamp(size: number): number;
  usualSize(): number;
}

/** Lets the operator drag the edges of the panels. A double click brings the usual size back. */
export function setupSplitters(clock: Clock, mode: () => WorkspaceMode): void {
  bindSplitter(clock, 'horizontalSplitter', {
    size: () => getCurrentLayout().inspectorHeight,
    resize: setBottomPanelHeight,
    sizeAt: ({ clientY }) => -clientY,
    clamp: (height) => clampBottomPanel(height, innerHeight),
    usualSize: () => BOTTOM_PANEL_HEIGHT,
  });
  bindSplitter(clock, 'verticalSplitter', {
    size: () => getCurrentLayout().sidebarWidth,
    resize: setRunningPanelWidth,
    // In Arabic the panel stands on the left.
    sizeAt: ({ clientX }) => (document.documentElement.dir === 'rtl' ? clientX : -clientX),
    clamp: (width) => clampRunningPanel(width, innerWidth, mode()),
    usualSize: () => RUNNING_PANEL_WIDTH[mode()],
  });
}

function bindSplitter(clock: Clock, id: string, panel: Panel): void {
  const splitter = findElement(id);
  let size = 0;
  const resizeSoon = oncePerFrame(clock, () => panel.resize(size));
  const keep = () => {
    panel.resize(size);
    saveLayout();
  };
  splitter.addEventListener('pointerdown', (press) => {
    press.preventDefault();
    size = panel.size();
    const grip = size - panel.sizeAt(press);
    followPointer(splitter, press, {
      move(pointer) {
        size = panel.clamp(grip + panel.sizeAt(pointer));
        resizeSoon();
      },
      end: keep,
    });
  });
  splitter.addEventListener('dblclick', () => {
    size = panel.usualSize();
    keep();
  });
}
