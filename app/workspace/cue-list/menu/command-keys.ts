import { isOverlayOpen } from '../../../page/overlays';
import { isTypingInEditable } from '../../../page/typing';
import { confirmTrace } from '../../confirm-trace';
import type { Needs } from '../../services';

/** Deletes the selected cue by Delete or Backspace, and keeps the key from anybody else. */
export function handleCommandKeydown({ show }: Needs<'show'>, event: KeyboardEvent): void {
  const { key, repeat } = event;
  if (key !== 'Delete' && key !== 'Backspace') return;
  if (isOverlayOpen() || isTypingInEditable()) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  // Where no question is asked, a held key would empty the list.
  if (repeat) return;
  confirmTrace('Delete/Backspace pressed - routed to Delete command', key);
  show.deleteSelectedCue();
}
