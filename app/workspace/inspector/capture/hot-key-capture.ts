import { getPressedNames, NO_KEY } from '../../../morvane-core/control/key-holder';
import { formatCapturedHotKey } from '../../../morvane-core/control/keys';
import { captureKey } from '../../../page/capture-key';
import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { Entering } from '../editing/enter';
import { hotKeyField } from '../fields/triggers';

/**
 * Learns a hot key from the keyboard: the next key that is pressed. One that does something else
 * already is refused.
 */
export interface HotKeyCapture {
  start(): void;
  /** Takes the hot key away. */
  clear(): void;
  /** Ends the capture without a change. */
  cancel(): void;
  draw(): void;
}

export function createHotKeyCapture(
  { editInProgress, control }: Needs<'editInProgress' | 'control'>,
  { enter }: Entering,
  drawSoon: () => void,
): HotKeyCapture {
  let endCapture: (() => void) | null = null;
  /** The last key was refused, and the row says so. */
  let isRefused = false;

  function cancel(): void {
    endCapture?.();
    endCapture = null;
    isRefused = false;
    drawSoon();
  }

  return {
    cancel,
    start() {
      cancel();
      const { cues } = editInProgress;
      endCapture = captureKey(formatCapturedHotKey, (key, press) => {
        cancel();
        isRefused = control.whoHasKey(getPressedNames(press), cues) !== undefined;
        if (!isRefused) enter(hotKeyField, cues, key);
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
      if (isRefused) place.value = 'Duplicate assignment';
    },
  };
}
