import { errorText } from '../../../morvane-core/error-text';
import { countText } from '../../count-text';
import type { Needs } from '../../services';
import { assignCueToGroup, createCue, getFoldedGroups, getNextCueNumber } from '../../show-model';
import type { ImportPlace } from './drop-target';

/** How long the status bar says what was imported. */
const IMPORTED_MS = 2500;

const TYPES = {
  Audio: ['mp3', 'wav', 'm4a', 'aac', 'ogg', 'flac'],
  Video: ['mp4', 'mov', 'mkv', 'avi', 'webm', 'mpeg', 'mpg'],
} as const;

/** What kind of cue plays a file of this name; null when none does. */
export function getMediaCueType(name: string): keyof typeof TYPES | null {
  const extension = name.match(/\.([^.]*)$/)?.[1]?.toLowerCase() ?? '';
  const plays = (extensions: readonly string[]) => extensions.includes(extension);
  if (plays(TYPES.Audio)) return 'Audio';
  return plays(TYPES.Video) ? 'Video' : null;
}

export type ImportNeeds = Needs<
  'bridge' | 'show' | 'settings' | 'media' | 'workspaceWindow' | 'log'
>;

/**
 * Imports the files and says in the status bar how many became cues. What goes wrong stands in the
 * log, after `failure`.
 */
export async function importMedia(
  services: ImportNeeds,
  files: readonly File[],
  place: ImportPlace,
  failure: string,
): Promise<void> {
  const { workspaceWindow, log } = services;
  try {
    const count = await importMediaFilesAsCues(services, files, place);
    if (count === 0) return;
    workspaceWindow.setTemporaryStatusMessage(`Imported ${countText(count, 'file')}`, IMPORTED_MS);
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
  files: readonly File[],
  { row, group }: ImportPlace,
): Promise<number> {
  const { bridge, show, settings, media, log } = services;
  const list = show.active;
  const first = BigInt(getNextCueNumber(show.lists));
  const cues = files
    .flatMap((file) => {
      const type = getMediaCueType(file.name);
      return type ? [{ file, type }] : [];
    })
    .map(({ file, type }, at) => {
      const path = bridge.getDroppedFilePath(file);
      const given = {
        type,
        number: String(first + BigInt(at)),
        name: file.name.replace(/\.[^.]*$/, '') || 'Media Cue',
        file: path || file.name,
        // A file that comes from no folder exists in this page alone.
        ...(!path && { fileBlob: file, fileObjectUrl: URL.createObjectURL(file) }),
      };
      const cue = createCue(given, settings.document);
      return group ? { ...cue, ...assignCueToGroup(cue, group, list.cues) } : cue;
    });
  if (cues.length === 0) return 0;

  show.edit({ undo: 'Drag drop media import' }, (write) => {
    for (const folded of getFoldedGroups(group, list.cues)) write.cue(folded, { collapsed: false });
    write.rows(list, list.cues.toSpliced(row, 0, ...cues));
    for (const [at, cue] of list.cues.entries()) {
      if (!cue.number) write.cue(cue, { number: String(at + 1) });
    }
  });
  await media.updateCueDurationFromSource(cues);
  log(`Imported ${countText(cues.length, 'media file')} by drag and drop`);
  return cues.length;
}
