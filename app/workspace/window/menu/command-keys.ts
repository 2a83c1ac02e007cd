import type { KeyPress } from '../../../morvane-core/control/keys';
import { isOverlayOpen } from '../../../page/overlays';
import { stopWriting, whoseKey } from '../../../page/typing/follow-keys';
import { confirmTrace } from '../../confirm-trace';
import type { Needs } from '../../services';
import { showMorvaneLifecycleDiagnostics } from '../diagnostics/show-diagnostics';

const isDiagnosticsKey = ({ key, ctrlKey, shiftKey }: KeyPress) =>
  key === 'F12' && ctrlKey && shiftKey;
const isDeleteKey = ({ key }: KeyPress) => key === 'Delete' || key === 'Backspace';

/** Whether `handleCommandKeydown` has something to do for this key. */
export const isCommandKey = (press: KeyPress) => isDiagnosticsKey(press) || isDeleteKey(press);

/**
 * Deletes the selected cue by Delete or Backspace, shows the diagnostics by Ctrl+Shift+F12, and
 * keeps these keys from anybody else.
 */
export function handleCommandKeydown(
  services: Needs<'show' | 'workspaceWindow' | 'transport' | 'media'>,
  event: KeyboardEvent,
): void {
  const { key, repeat } = event;
  if (isDiagnosticsKey(event)) {
    event.preventDefault();
    event.stopImmediatePropagation();
    stopWriting();
    if (!repeat) void showMorvaneLifecycleDiagnostics(services);
    return;
  }
  if (!isDeleteKey(event)) return;
  if (isOverlayOpen() || whoseKey(event) !== 'command') return;
  event.preventDefault();
  event.stopImmediatePropagation();
  // Held down, the key would empty the list when the settings have no question asked.
  if (repeat) return;
  if (services.media.deleteSelectedGainPoint()) return;
  confirmTrace('Delete/Backspace pressed - routed to Delete command', key);
  services.show.deleteSelectedCue();
}
