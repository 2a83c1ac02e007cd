import { findElement } from '../../page/find-element';
import type { Cue } from '../show-model';

/** What the inspector says about a cue, in words that nobody can change. */
export interface Readout {
  readonly id: IdInHtml;
  read(cue: Cue): Status;
}

/** A text, and whether it is good news; nothing that is neither has a mark. */
export interface Status {
  text: string;
  isGood?: boolean;
}

const NONE: Status = { text: '' };

export function drawReadouts(readouts: readonly Readout[], cues: readonly Cue[]): void {
  for (const { id, read } of readouts) {
    const place = findElement(id);
    const [first = NONE, ...others] = cues.map(read);
    const isMixed = others.some(({ text }) => text !== first.text);
    const { text, isGood } = isMixed ? ({ text: 'Multiple Values' } as Status) : first;
    place.classList.toggle('signal-ready', isGood === true);
    place.classList.toggle('signal-wait', isGood === false);
    const shown = isGood === undefined ? text : `${isGood ? '●' : '⚠'} ${text}`;
    if (place instanceof HTMLInputElement) place.value = shown;
    else if (place.textContent !== shown) place.textContent = shown;
  }
}
