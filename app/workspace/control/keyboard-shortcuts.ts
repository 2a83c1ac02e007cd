import { getPressedNames } from '../../morvane-core/control/key-holder';
import type { ShortcutAction } from '../../morvane-core/control/shortcuts';
import { clearPointerControlFocusAfterEscape } from '../../page/focus-mode';
import { isOverlayOpen } from '../../page/overlays';
import { whoseKey } from '../../page/typing/follow-keys';
import { isField } from '../../page/typing/whose-key';
import type { Needs } from '../services';
import type { HotKeys } from '.';
import { dispatchShortcutAction } from './shortcut-actions';
import { startCues } from './start-rules/start-cues';

type KeyNeeds = Needs<'show' | 'playback' | 'cueList'>;

/** Runs the shortcut of a key, else the cue that has it, and keeps the key from anybody else. */
export async function handleShortcutKeydown(
  services: KeyNeeds,
  { whoHasKey }: HotKeys,
  event: KeyboardEvent,
): Promise<void> {
  const holder = whoHasKey(getPressedNames(event));
  if (!holder) return;
  const action = 'action' in holder ? holder.action : null;
  const isUndo = action === 'undo' || action === 'redo';
  const owner = whoseKey(event);
  if (isOverlayOpen() || (isUndo ? owner === 'text' : isField(owner))) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  // Held, a key does what its press did, once. Let through, a held blank would press the focused
  // button when it is released.
  if (event.repeat) return;
  if ('cue' in holder) startCues(services, [holder.cue], { triggerSource: 'called' });
  else await runAction(services, holder.action, event.key);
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
