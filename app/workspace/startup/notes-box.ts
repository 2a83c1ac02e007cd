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
    const isTyping = document.activeElement === box && shown && show.homeOf(shown);
    if (!isTyping) shown = show.active.selection.current;
    name.textContent = shown ? `${shown.number} · ${shown.name}` : 'No Cue Selected';
    box.disabled = !shown;
    const notes = shown?.notes ?? '';
    // Set again, the same text would move the cursor of whoever is writing.
    if (box.value !== notes) box.value = notes;
  };
  box.addEventListener('input', () => {
    const cue = shown;
    if (cue) show.edit({}, (write) => write.cue(cue, { notes: box.value }));
  });
  // Out of the box, the next key is a shortcut again.
  box.addEventListener('keydown', ({ key, isComposing }) => {
    if (key === 'Escape' && !isComposing) box.blur();
  });
  box.addEventListener('blur', refresh);
  show.onChange((changes) => {
    if (changes.some(({ what }) => what !== 'file')) refresh();
  });
  refresh();
}
