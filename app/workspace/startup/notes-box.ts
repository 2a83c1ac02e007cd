import { findElement } from '../../page/find-element';
import type { Needs } from '../services';
import type { Cue } from '../show-model';

/** Shows the notes of the selected cue, which can be written in both modes. */
export function bindNotesBox({ show }: Needs<'show'>): void {
  const box = findElement('selectedCueNotes', HTMLTextAreaElement);
  const name = findElement('selectedCueName');

  /** Stays the same while somebody types: the show may go on meanwhile. */
  let shown: Cue | null = null;
  const refresh = () => {
    const { current } = show.active.selection;
    name.textContent = current ? `${current.number} · ${current.name}` : 'No Cue Selected';
    const isTyping = document.activeElement === box && shown && show.homeOf(shown);
    if (!isTyping) shown = current;
    box.disabled = !shown;
    const notes = shown?.notes ?? '';
    // Set again, the same text would move the cursor of whoever is writing.
    if (box.value !== notes) box.value = notes;
  };
  box.addEventListener('input', () => {
    const cue = shown;
    if (cue) show.edit({}, (write) => write.cue(cue, { notes: box.value }));
  });
  box.addEventListener('blur', refresh);
  show.onChange((changes) => {
    if (changes.some(({ what }) => what !== 'file')) refresh();
  });
  refresh();
}
