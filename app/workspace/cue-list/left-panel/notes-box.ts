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
    name.textContent = cue ? `${cue.number} · ${cue.name}` : 'No Cue Selected';
    box.disabled = !cue;
    drawNotes();
  };
  editInProgress.onChange(draw);
  show.onChange((changes) => {
    if (changes.some(({ what }) => what !== 'file')) draw();
  });
  draw();
}
