import { findElement } from '../../../page/find-element';
import { atTheEnd } from './drop-target';
import { type ImportNeeds, importMedia } from './import-media';

/** The card in the place of an empty list: it opens the choice of media files. */
export function setupEmptyImportCard(services: ImportNeeds): void {
  const { show } = services;
  const card = findElement('emptyImportCard');
  const picker = findElement('emptyImportFileSelect', HTMLInputElement);

  const refresh = () => {
    card.hidden = show.active.cues.length > 0;
  };
  show.onChange(refresh);
  refresh();

  card.addEventListener('click', () => picker.click());
  card.addEventListener('keydown', (event) => {
    if (event.repeat || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    picker.click();
  });
  picker.addEventListener('change', async () => {
    const files = [...(picker.files ?? [])];
    // Emptied, so that the same files can be chosen again.
    picker.value = '';
    await importMedia(services, files, atTheEnd(show.active.cues), 'Import picker failed');
  });
}
