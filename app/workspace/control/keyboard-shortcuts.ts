import {
  actions,
  keyboardEventMatchesAssignment,
  type ShortcutAction,
} from '../../morvane-core/control/shortcuts';
import { clearPointerControlFocusAfterEscape } from '../../page/focus-mode';
import { isOverlayOpen } from '../../page/overlays';
import { isFieldTakingKeys, isWritingText } from '../../page/typing';
import type { Needs } from '../services';
import { dispatchShortcutAction } from './shortcut-actions';
import { evaluateRuntimeHotCue } from './start-rules/hot-keys';
import type { Listeners } from './start-rules/listeners';

type KeyNeeds = Needs<'settings' | 'show' | 'playback' | 'cueList'>;

/** Runs the shortcut of a key, else the cue that has it, and keeps the key from anybody else. */
export async function handleShortcutKeydown(
  services: KeyNeeds,
  listeners: Listeners,
  event: KeyboardEvent,
): Promise<void> {
  const { keyboard } = services.settings.document.shortcuts;
  const action = actions.find((one) => keyboardEventMatchesAssignment(event, keyboard[one]));
  const isUndo = action === 'undo' || action === 'redo';
  if (isOverlayOpen() || (isUndo ? isWritingText() : isFieldTakingKeys())) return;
  if (!action && !evaluateRuntimeHotCue(services, listeners, event)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  // Let through, a held blank would press the focused button when it is released.
  if (action && !event.repeat) await runAction(services, action, event.key);
}

async function runAction(services: KeyNeeds, action: ShortcutAction, key: string): Promise<void> {
  const focused = document.activeElement;
  try {
    await dispatchShortcutAction(services, action);
  } finally {
    // Meanwhile the operator may have gone on, to another question perhaps.
    const isStillThere = document.activeElement === focused;
    if (action === 'stopAll' && key === 'Escape' && isStillThere) {
      clearPointerControlFocusAfterEscape();
    }
  }
}
