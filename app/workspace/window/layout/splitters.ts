import type { Clock } from '../../../morvane-core/clock';
import { findElement } from '../../../page/find-element';
import { oncePerFrame } from '../../../page/once-per-frame';
import { followPointer } from '../../../page/pointer-drag';
import { type Panels, saveLayout } from './panels';
import { BOTTOM_PANEL_HEIGHT, type Layout, RUNNING_PANEL_WIDTH, type WorkspaceMode } from './sizes';

/** What a splitter resizes. */
interface Edge {
  panel: keyof Layout;
  /** The size of the panel when its edge is dragged to the pointer, up to a constant. */
  sizeAt(pointer: PointerEvent): number;
  usualSize(): number;
}

/** Lets the operator drag the edges of the panels. A double click brings the usual size back. */
export function setupSplitters(clock: Clock, panels: Panels, mode: () => WorkspaceMode): void {
  bindSplitter(clock, panels, 'horizontalSplitter', {
    panel: 'inspectorHeight',
    sizeAt: ({ clientY }) => -clientY,
    usualSize: () => BOTTOM_PANEL_HEIGHT,
  });
  bindSplitter(clock, panels, 'verticalSplitter', {
    panel: 'sidebarWidth',
    // In Arabic the panel stands on the left.
    sizeAt: ({ clientX }) => (document.documentElement.dir === 'rtl' ? clientX : -clientX),
    usualSize: () => RUNNING_PANEL_WIDTH[mode()],
  });
}

function bindSplitter(clock: Clock, panels: Panels, id: IdInHtml, edge: Edge): void {
  const splitter = findElement(id);
  let size = 0;
  const resizeSoon = oncePerFrame(clock, () => panels.drag(edge.panel, size));
  const keep = () => {
    panels.drag(edge.panel, size);
    saveLayout(panels.chosen);
  };
  splitter.addEventListener('pointerdown', (press) => {
    press.preventDefault();
    size = panels.shown[edge.panel];
    const grip = size - edge.sizeAt(press);
    followPointer(splitter, press, {
      move(pointer) {
        size = grip + edge.sizeAt(pointer);
        resizeSoon();
      },
      end: keep,
    });
  });
  splitter.addEventListener('dblclick', () => {
    size = edge.usualSize();
    keep();
  });
}
