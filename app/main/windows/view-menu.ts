import type { DesktopWindow, MenuKey } from '../../platform/platform';

const ZOOM_STEP = 0.5;

interface MenuItem {
  id: string;
  key?: MenuKey;
  run(window: DesktopWindow): Promise<void>;
}

const items: readonly MenuItem[] = [
  {
    id: 'morvane-role-zoom-in',
    key: 'Ctrl+Plus',
    run: (window) => window.setZoomLevel(window.zoomLevel() + ZOOM_STEP),
  },
  {
    id: 'morvane-role-zoom-out',
    key: 'Ctrl+Minus',
    run: (window) => window.setZoomLevel(window.zoomLevel() - ZOOM_STEP),
  },
  { id: 'morvane-role-reset-zoom', key: 'Ctrl+0', run: (window) => window.setZoomLevel(0) },
  { id: 'morvane-role-toggle-fullscreen', key: 'F11', run: (window) => window.toggleFullScreen() },
  { id: 'undo', run: (window) => window.editText('undo') },
  { id: 'redo', run: (window) => window.editText('redo') },
  { id: 'paste', run: (window) => window.editText('paste') },
];

/** Runs the item that the key stands for in the window where it was pressed. */
export async function runMenuKey(key: MenuKey, window: DesktopWindow): Promise<void> {
  await items.find((item) => item.key === key)?.run(window);
}

/** Runs the item with the id, as the workspace's own menu bar asks; false when there is none. */
export async function runMenuRole(id: string, window: DesktopWindow): Promise<boolean> {
  const item = items.find((candidate) => candidate.id === id);
  await item?.run(window);
  return item !== undefined;
}
