import { isOverlayOpen } from '../../../page/overlays';
import { isTypingInEditable, stopWriting } from '../../../page/typing';
import { confirmTrace } from '../../confirm-trace';
import type { Needs } from '../../services';
import { showMorvaneLifecycleDiagnostics } from '../diagnostics/show-diagnostics';

/**
 * Deletes the selected cue by Delete or Backspace, shows the diagnostics by Ctrl+Shift+F12, and
 * keeps these keys from anybody else.
 */
export function handleCommandKeydown(
  services: Needs<'show' | 'workspaceWindow' | 'transport' | 'media'>,
  event: KeyboardEvent,
): void {
  const { key, repeat } = event;
  if (key === 'F12' && event.ctrlKey && event.shiftKey) {
    event.preventDefault();
    event.stopImmediatePropagation();
    stopWriting();
    if (!repeat) void showMorvaneLifecycleDiagnostics(services);
    return;
  }
  if (key !== 'Delete' && key !== 'Backspace') return;
  if (isOverlayOpen() || isTypingInEditable()) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  // Held down, the key would empty the list when the settings have no question asked.
  if (repeat) return;
  if (services.media.deleteSelectedGainPoint()) return;
  confirmTrace('Delete/Backspace pressed - routed to Delete command', key);
  services.show.deleteSelectedCue();
}
