import { getPressedNames, NO_KEY } from '../../../morvane-core/control/key-holder';
import { formatCapturedHotKey } from '../../../morvane-core/control/keys';
import { captureKey } from '../../../page/capture-key';
import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import type { Entering } from '../editing/enter';
import { hotKeyField } from '../fields/triggers';

/**
 * Learns a hot key from the keyboard: the next key that is pressed. A key that does something else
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

/** After a refusal, another key is waited for so long: who tries the next one must not run the show. */
const NEXT_TRY_MS = 5000;

export function createHotKeyCapture(
  {
    clock,
    editInProgress,
    control,
    workspaceWindow,
  }: Needs<'clock' | 'editInProgress' | 'control' | 'workspaceWindow'>,
  { enter }: Entering,
  drawSoon: () => void,
): HotKeyCapture {
  let endCapture: (() => void) | null = null;
  /** The last key was refused, and the row says so. */
  let isRefused = false;

  function stopWaiting(): void {
    endCapture?.();
    endCapture = null;
    drawSoon();
  }

  function cancel(): void {
    isRefused = false;
    stopWaiting();
  }

  function waitForKey(cues: readonly Cue[]): void {
    const endWait = captureKey(formatCapturedHotKey, (key, press) => {
      cancel();
      const holder = control.whoHasKey(getPressedNames(press), cues);
      isRefused = holder !== undefined || workspaceWindow.hasCommand(press);
      if (isRefused) waitForKey(cues);
      else enter(hotKeyField, cues, key);
    });
    const endRest = isRefused ? endAfterRest() : () => {};
    endCapture = () => {
      endRest();
      endWait();
    };
  }

  /** Whoever doesn't try another key soon, or presses anything else, is done with it. */
  function endAfterRest(): () => void {
    const pressed = new AbortController();
    window.addEventListener('pointerdown', stopWaiting, { capture: true, signal: pressed.signal });
    const endTimer = clock.after(NEXT_TRY_MS, stopWaiting);
    return () => {
      pressed.abort();
      endTimer();
    };
  }

  return {
    cancel,
    start() {
      cancel();
      waitForKey(editInProgress.cues);
    },
    clear() {
      cancel();
      enter(hotKeyField, editInProgress.cues, NO_KEY);
    },
    draw() {
      const place = findElement(hotKeyField.id, HTMLInputElement);
      place.classList.toggle('capturing', endCapture !== null);
      if (isRefused) place.value = 'Duplicate assignment';
      else if (endCapture) place.value = 'Waiting for key...';
    },
  };
}
