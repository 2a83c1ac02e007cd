import { actions, keyboardEventMatchesAssignment } from '../../morvane-core/shortcuts';
import { clearPointerControlFocusAfterEscape } from '../../page/focus-mode';
import { isOverlayOpen } from '../../page/overlays';
import { isTypingInEditable } from '../../page/typing';
import type { Needs } from '../services';
import { dispatchShortcutAction } from './shortcut-actions';

/** Runs the shortcut of a key, and keeps the key from anybody else. */
export async function handleShortcutKeydown(
  services: Needs<'settings' | 'show' | 'playback' | 'cueList'>,
  event: KeyboardEvent,
): Promise<void> {
  if (isOverlayOpen() || isTypingInEditable()) return;
  const { keyboard } = services.settings.document.shortcuts;
  const action = actions.find((one) => keyboardEventMatchesAssignment(event, keyboard[one]));
  if (!action) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  // Let through, a held blank would press the focused button when it is released.
  if (event.repeat) return;
  const focused = document.activeElement;
  try {
    await dispatchShortcutAction(services, action);
  } finally {
    // Meanwhile the operator may have gone on, to another question perhaps.
    const isStillThere = document.activeElement === focused;
    if (action === 'stopAll' && event.key === 'Escape' && isStillThere) {
      clearPointerControlFocusAfterEscape();
    }
  }
}
