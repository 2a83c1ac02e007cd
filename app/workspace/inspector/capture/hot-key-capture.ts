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
 * already is refused, and does that when it is pressed again: the capture was forgotten.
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

  /** `refused`: the names of the keys that were pressed in vain. */
  function waitForKey(cues: readonly Cue[], refused: readonly string[]): void {
    // Comes before the capture, so that the key goes its usual way once that has ended.
    const endWatch = endWhenForgotten(refused);
    const endWait = captureKey(formatCapturedHotKey, (key, press) => {
      cancel();
      const names = getPressedNames(press);
      const holder = control.whoHasKey(names, cues);
      isRefused = holder !== undefined || workspaceWindow.hasCommand(press);
      if (isRefused) waitForKey(cues, [...refused, ...names]);
      else enter(hotKeyField, cues, key);
    });
    const endRest = isRefused ? clock.after(NEXT_TRY_MS, stopWaiting) : () => {};
    endCapture = () => {
      endWatch();
      endWait();
      endRest();
    };
  }

  /** Whoever presses a refused key again, or clicks anywhere else, isn't choosing a hot key. */
  function endWhenForgotten(refused: readonly string[]): () => void {
    const end = new AbortController();
    const early = { capture: true, signal: end.signal };
    const row = findElement(hotKeyField.id).closest('.trigger-row');
    const isInRow = (place: EventTarget | null) =>
      place instanceof Node && place !== row && row?.contains(place);
    window.addEventListener('pointerdown', ({ target }) => isInRow(target) || cancel(), early);
    window.addEventListener(
      'keydown',
      (press) => {
        const isAgain = getPressedNames(press).some((name) => refused.includes(name));
        if (isAgain && !press.repeat) cancel();
      },
      early,
    );
    return () => end.abort();
  }

  return {
    cancel,
    start() {
      cancel();
      waitForKey(editInProgress.cues, []);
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
