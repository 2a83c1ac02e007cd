import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { holdKnob } from '../knob';

/** The level that a fader moves. */
export interface FaderLevel {
  of(cue: Cue): number;
  store(level: number, cue: Cue): void;
}

/**
 * A fader: each step of a drag is stored at once, in the cue at which it began. One undo takes back
 * all from press to release, or what keys have moved until the fader loses the focus.
 */
export function bindFader(
  { show, editInProgress }: Needs<'show' | 'editInProgress'>,
  fader: HTMLInputElement,
  level: FaderLevel,
): void {
  let pressedFor: Cue | undefined;
  let isMovedByKeys = false;
  let gesture: { cue: Cue; from: number; at: number } | null = null;
  holdKnob(fader);
  fader.addEventListener('pointerdown', () => {
    [pressedFor] = editInProgress.cues;
    isMovedByKeys = false;
    gesture = null;
  });
  fader.addEventListener('keydown', () => {
    if (!isMovedByKeys) gesture = null;
    isMovedByKeys = true;
  });
  fader.addEventListener('focusout', () => {
    isMovedByKeys = false;
  });
  fader.addEventListener('input', () => {
    const cue = fader.matches(':active') ? pressedFor : editInProgress.cues[0];
    if (!cue || !show.homeOf(cue)) return;
    const from = level.of(cue);
    // An undo may have led to another level on the way, or a Fade cue.
    if (gesture?.cue !== cue || gesture.at !== from) gesture = { cue, from, at: from };
    const to = fader.valueAsNumber;
    show.gesture(gesture, () => level.store(to, cue));
    if (to === gesture.from) show.giveUp(gesture);
    gesture.at = level.of(cue);
  });
}
