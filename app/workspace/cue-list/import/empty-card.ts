import { findElement } from '../../../page/find-element';
import { atTheEnd } from '../../show-model';
import { type ImportNeeds, importMedia } from './import-media';

/** The card in the place of an empty list: it opens the choice of media files. */
export function setupEmptyImportCard(services: ImportNeeds): void {
  const { show, bridge, log } = services;
  const card = findElement('emptyImportCard');

  const refresh = () => {
    card.hidden = show.visible.cues.length > 0;
  };
  show.onChange(refresh);
  refresh();

  const choose = async () => {
    // While the operator chooses files, another list may come in sight.
    const list = show.visible;
    const paths = await bridge.showOpenMedia();
    if (!paths) return;
    if ('error' in paths) log(`Import picker failed: ${paths.error}`);
    else await importMedia(services, paths, list, atTheEnd(list.cues), 'Import picker failed');
  };
  card.addEventListener('click', choose);
  card.addEventListener('keydown', (event) => {
    if (event.repeat || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    choose();
  });
}
