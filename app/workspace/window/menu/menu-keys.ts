import { type KeyPress, latinKey } from '../../../morvane-core/control/keys';
import { isOverlayOpen } from '../../../page/overlays';
import { whoseKey } from '../../../page/typing/follow-keys';
import type { Needs } from '../../services';

/** The menu entries that these keys run, pressed with Ctrl. */
const ACTIONS: Record<string, string> = {
  n: 'new',
  o: 'open',
  s: 'save',
  ',': 'settings',
};
/**
 * Entries for cues. While a text is being written, these keys are for the text, and the browser
 * handles them.
 */
const CUE_ACTIONS: Record<string, string> = {
  x: 'cut',
  c: 'copy',
  v: 'paste',
  a: 'selectAll',
};

/** The menu entry that a key runs, if any: `isTyping` tells whether keys go into a field. */
export function getMenuAction(press: KeyPress, isTyping: boolean): string | undefined {
  // Ctrl with Alt is AltGr, which types.
  if (!(press.ctrlKey || press.metaKey) || press.altKey) return undefined;
  const key = latinKey(press).toLowerCase();
  if (key === 's' && press.shiftKey) return 'saveAs';
  return ACTIONS[key] ?? (isTyping ? undefined : CUE_ACTIONS[key]);
}

/** Runs entries of the menus by their keys, once for each press. */
export function bindMenuKeys({ workspaceWindow }: Needs<'workspaceWindow'>): void {
  document.addEventListener('keydown', (event) => {
    const isTyping = whoseKey(event) !== 'command';
    const action = isOverlayOpen() ? undefined : getMenuAction(event, isTyping);
    if (!action) return;
    event.preventDefault();
    if (!event.repeat) workspaceWindow.runMorvaneMenuAction(action);
  });
}
