import type { Needs } from '../services';

/** Shows the notes of the selected cue, which can be written in both modes. */
export function bindNotesBox({ show }: Needs<'show'>): void {
  const [box, name] = ['selectedCueNotes', 'selectedCueName'].map((id) =>
    document.getElementById(id),
  );
  if (!(box instanceof HTMLTextAreaElement)) return;

  const refresh = () => {
    const { current } = show.active.selection;
    if (name) name.textContent = current ? current.name : 'No Cue Selected';
    box.disabled = !current;
    const notes = current?.notes ?? '';
    // Setting it would move the cursor of whoever is writing.
    if (box.value !== notes) box.value = notes;
  };
  box.addEventListener('input', () => {
    const { current } = show.active.selection;
    if (current) show.edit({}, (write) => write.cue(current, { notes: box.value }));
  });
  show.onChange((changes) => {
    const isShown = changes.some(
      (change) =>
        change.what === 'selection' ||
        (change.what === 'cue' && change.cue === show.active.selection.current),
    );
    if (isShown) refresh();
  });
  refresh();
}
