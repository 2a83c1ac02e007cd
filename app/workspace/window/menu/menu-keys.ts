import { latinKey } from '../../../morvane-core/control/keys';
import { isOverlayOpen } from '../../../page/overlays';
import { isTypingInEditable } from '../../../page/typing';
import type { Needs } from '../../services';

/** The menu entries that these keys run, pressed with Ctrl. */
const ACTIONS: Record<string, string> = {
  n: 'new',
  o: 'open',
  s: 'save',
  ',': 'settings',
};
/**
 * The same for cues. While a text is being written, these keys are for the text, and the browser
 * handles them.
 */
const CUE_ACTIONS: Record<string, string> = {
  x: 'cut',
  c: 'copy',
  v: 'paste',
  a: 'selectAll',
};

/** Runs entries of the menus by their keys, once for each press. */
export function bindMenuKeys({ workspaceWindow }: Needs<'workspaceWindow'>): void {
  document.addEventListener('keydown', (event) => {
    // Ctrl with Alt is AltGr, which types.
    if (!(event.ctrlKey || event.metaKey) || event.altKey || isOverlayOpen()) return;
    const key = latinKey(event).toLowerCase();
    const isSaveAs = key === 's' && event.shiftKey;
    const action = isSaveAs
      ? 'saveAs'
      : (ACTIONS[key] ?? (isTypingInEditable() ? undefined : CUE_ACTIONS[key]));
    if (!action) return;
    event.preventDefault();
    if (!event.repeat) workspaceWindow.runMorvaneMenuAction(action);
  });
}
