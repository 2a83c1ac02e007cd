import { errorText } from '../../../morvane-core/error-text';
import { fileNameOf } from '../../../morvane-core/file-address';
import { getMediaCueType } from '../../../morvane-core/shows/media-files';
import { countText } from '../../count-text';
import type { Needs } from '../../services';
import {
  type CueList,
  createCue,
  getNextCueNumber,
  insertRows,
  numberByRow,
  type RowPlace,
} from '../../show-model';
import { whyLeftOut } from './left-out';

/** How long the status bar says what was imported, and what was not. */
const IMPORTED_MS = 2500;
const LEFT_OUT_MS = 6000;

export type ImportNeeds = Needs<
  'bridge' | 'show' | 'settings' | 'media' | 'workspaceWindow' | 'log'
>;

/** A file that was dropped, or the path of one that was chosen. */
type Medium = File | string;

const nameOf = (medium: Medium) => (typeof medium === 'string' ? fileNameOf(medium) : medium.name);

/**
 * Imports the files into the list and says in the status bar how many became cues, and why others
 * didn't. What goes wrong stands in the log, after `failure`.
 */
export async function importMedia(
  services: ImportNeeds,
  files: readonly Medium[],
  list: CueList,
  place: RowPlace,
  failure: string,
): Promise<void> {
  const { workspaceWindow, log } = services;
  try {
    const count = await importMediaFilesAsCues(services, files, list, place);
    const imported = count > 0 ? `Imported ${countText(count, 'file')}` : '';
    const reasons = whyLeftOut(files.map(nameOf));
    for (const reason of reasons) log(reason);
    // The status bar has room for one.
    const several = `${countText(files.length - count, 'file')} left out. The log says why`;
    const leftOut = reasons.length > 1 ? several : reasons[0];
    const message = [imported, leftOut].filter(Boolean).join(' • ');
    if (message) {
      workspaceWindow.setTemporaryStatusMessage(message, leftOut ? LEFT_OUT_MS : IMPORTED_MS);
    }
  } catch (error) {
    log(`${failure}: ${errorText(error)}`);
  }
}

/**
 * Makes a cue of each file that can be played, in one step, and finds out how long they are.
 * Answers how many there are.
 */
async function importMediaFilesAsCues(
  services: ImportNeeds,
  files: readonly Medium[],
  list: CueList,
  place: RowPlace,
): Promise<number> {
  const { bridge, show, settings, media, log } = services;
  const first = BigInt(getNextCueNumber(show.lists));
  const made = files
    .flatMap((medium) => {
      const type = getMediaCueType(nameOf(medium));
      return type ? [{ medium, type }] : [];
    })
    .map(({ medium, type }, at) => {
      const isDropped = typeof medium !== 'string';
      const path = isDropped ? bridge.getDroppedFilePath(medium) : medium;
      const name = nameOf(medium);
      const given = {
        type,
        number: String(first + BigInt(at)),
        name: name.replace(/\.[^.]*$/, '') || 'Media Cue',
        file: path || name,
        // A file that comes from no folder exists in this page alone.
        ...(isDropped && !path && { fileBlob: medium, fileObjectUrl: URL.createObjectURL(medium) }),
      };
      return createCue(given, settings.document);
    });
  if (made.length === 0) return 0;
  if (!show.lists.includes(list)) throw new Error(`The list "${list.name}" is gone.`);

  const cues = show.edit({ undo: 'Drag drop media import' }, (write) => {
    const placed = insertRows(write, list, made, place);
    for (const [cue, fields] of numberByRow(list.cues, show.lists)) write.cue(cue, fields);
    return placed;
  });
  await media.updateCueDurationFromSource(cues);
  log(`Imported ${countText(cues.length, 'media file')} by drag and drop`);
  return cues.length;
}
