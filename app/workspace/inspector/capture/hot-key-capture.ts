import { formatCapturedHotKey } from '../../../morvane-core/control/hot-key';
import { captureKey } from '../../../page/capture-key';
import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { Entering } from '../editing/enter';
import { hotKeyField, NO_KEY } from '../fields/triggers';

/** Learns a hot key from the keyboard: the next key that is pressed, whatever else it does. */
export interface HotKeyCapture {
  start(): void;
  /** Takes the hot key away. */
  clear(): void;
  /** Ends the capture without a change. */
  cancel(): void;
  draw(): void;
}

export function createHotKeyCapture(
  { editInProgress }: Needs<'editInProgress'>,
  { enter }: Entering,
  drawSoon: () => void,
): HotKeyCapture {
  let endCapture: (() => void) | null = null;

  function cancel(): void {
    endCapture?.();
    endCapture = null;
    drawSoon();
  }

  return {
    cancel,
    start() {
      cancel();
      const { cues } = editInProgress;
      endCapture = captureKey(formatCapturedHotKey, (key) => {
        cancel();
        enter(hotKeyField, cues, key);
      });
    },
    clear() {
      cancel();
      enter(hotKeyField, editInProgress.cues, NO_KEY);
    },
    draw() {
      const place = findElement(hotKeyField.id, HTMLInputElement);
      place.classList.toggle('capturing', endCapture !== null);
      if (endCapture) place.value = 'Waiting for key...';
    },
  };
}
