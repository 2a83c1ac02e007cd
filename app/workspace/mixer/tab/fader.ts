import type { Needs } from '../../services';
import type { Cue } from '../../show-model';

/** A fader: each step of a drag is stored at once, in the cue at which it began. */
export function bindFader(
  { show, editInProgress }: Needs<'show' | 'editInProgress'>,
  fader: HTMLInputElement,
  store: (value: number, cue: Cue) => void,
): void {
  let pressedFor: Cue | undefined;
  fader.addEventListener('pointerdown', () => {
    [pressedFor] = editInProgress.cues;
  });
  fader.addEventListener('input', () => {
    // The keyboard moves it, too.
    const cue = fader.matches(':active') ? pressedFor : editInProgress.cues[0];
    if (cue && show.homeOf(cue)) store(fader.valueAsNumber, cue);
  });
}
