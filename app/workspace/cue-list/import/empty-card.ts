import { IMPORTED_FILES } from '../../../morvane-core/shows/media-files';
import { findElement } from '../../../page/find-element';
import { atTheEnd } from './drop-target';
import { type ImportNeeds, importMedia } from './import-media';

/** The card in the place of an empty list: it opens the choice of media files. */
export function setupEmptyImportCard(services: ImportNeeds): void {
  const { show, bridge } = services;
  const card = findElement('emptyImportCard');
  const picker = findElement('emptyImportFileSelect', HTMLInputElement);
  picker.accept = IMPORTED_FILES.map((ending) => `.${ending}`).join();

  const refresh = () => {
    card.hidden = show.visible.cues.length > 0;
  };
  show.onChange(refresh);
  refresh();

  /** Keys are meant for the browser's dialog until that has closed. */
  let letKeysGo = () => {};
  const choose = () => {
    letKeysGo();
    letKeysGo = bridge.holdKeys();
    picker.click();
  };
  card.addEventListener('click', choose);
  card.addEventListener('keydown', (event) => {
    if (event.repeat || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    choose();
  });
  picker.addEventListener('cancel', () => letKeysGo());
  picker.addEventListener('change', async () => {
    letKeysGo();
    const files = [...(picker.files ?? [])];
    // Emptied, so that the same files can be chosen again.
    picker.value = '';
    await importMedia(services, files, atTheEnd(show.visible.cues), 'Import picker failed');
  });
}
