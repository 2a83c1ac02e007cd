import { html, render } from 'lit-html';
import { findElement } from '../../../page/find-element';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';

/** Shows the notes of the cue in sight, which can be written in both modes. */
export function bindNotesBox({ show, editInProgress }: Needs<'show' | 'editInProgress'>): void {
  const box = findElement('selectedCueNotes', HTMLTextAreaElement);
  const name = findElement('selectedCueName');

  const store = (notes: string, [cue]: readonly Cue[]) =>
    cue && show.edit({ undo: 'Note' }, (write) => write.cue(cue, { notes }));
  const drawNotes = editInProgress.write(box, {
    show: ([cue]) => cue?.notes ?? '',
    type: store,
    store,
  });
  const draw = () => {
    const [cue] = editInProgress.cues;
    // Number and name each keep to their own direction of writing.
    const texts = html`<bdi>${cue?.number}</bdi> · <bdi>${cue?.name}</bdi>`;
    render(cue ? texts : 'No Cue Selected', name);
    box.disabled = !cue;
    drawNotes();
  };
  name.replaceChildren();
  editInProgress.onChange(draw);
  show.onChange((changes) => {
    if (changes.some(({ what }) => what !== 'file')) draw();
  });
  draw();
}
