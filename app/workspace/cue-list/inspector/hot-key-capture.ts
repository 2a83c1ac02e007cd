import { formatCapturedHotKey } from '../../../morvane-core/control/hot-key';
import { findElement } from '../../../page/find-element';
import { isOverlayOpen } from '../../../page/overlays';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import type { Entering } from './enter';
import { hotKeyField, NO_KEY } from './fields/triggers';

/** Learns a hot key from the keyboard: the next key that is pressed, whatever else it does. */
export interface HotKeyCapture {
  start(): void;
  /** Takes the hot key away. */
  clear(): void;
  /** Ends it without a change. */
  cancel(): void;
  draw(): void;
}

export function createHotKeyCapture(
  { editInProgress }: Needs<'editInProgress'>,
  { enter }: Entering,
  drawSoon: () => void,
): HotKeyCapture {
  let capture: { cues: readonly Cue[]; end: AbortController } | null = null;

  function cancel(): void {
    capture?.end.abort();
    capture = null;
    drawSoon();
  }

  function take(event: KeyboardEvent): void {
    if (!capture || isOverlayOpen()) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // What is still held has pressed the button.
    const key = event.repeat ? '' : formatCapturedHotKey(event);
    if (!key) return;
    const { cues } = capture;
    cancel();
    enter(hotKeyField, cues, key);
  }

  return {
    cancel,
    start() {
      cancel();
      const end = new AbortController();
      capture = { cues: editInProgress.cues, end };
      // Before the page's shortcuts: the key may be GO.
      window.addEventListener('keydown', take, { capture: true, signal: end.signal });
    },
    clear() {
      cancel();
      enter(hotKeyField, editInProgress.cues, NO_KEY);
    },
    draw() {
      const place = findElement(hotKeyField.id, HTMLInputElement);
      place.classList.toggle('capturing', capture !== null);
      if (capture) place.value = 'Waiting for key...';
    },
  };
}
