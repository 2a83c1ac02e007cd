/*
 * Leads an export from the save dialog to the packed file. The target is settled first, then the
 * show's local media are looked up on disk, and the operator decides about what is missing before
 * `pack` gets the work. The texts by which cues name their files tie these steps together, as they
 * tell found media from missing ones.
 */
import path from 'node:path';
import type { DialogPage } from '../../bridge/operations';
import type { MissingMedia, PackageExport } from '../../bridge/requests/shows';
import type { Clock } from '../../morvane-core/clock';
import { completedPath } from '../files/completed-path';
import { lookAtFile } from '../files/look-at';
import type { PageDialogs } from '../page-dialogs';
import type { ProjectFolder } from '../shows/project-folder';
import type { FoundMedium } from './pack-package';
import {
  findMissingMedia,
  getLocalMedia,
  nameBeforePackage,
  sanitizePortableName,
} from './package-plan';
import type { PackageProcess } from './package-process';

/**
 * The place of the button in the `buttons` of `mayLack`; the two must change together.
 */
const EXPORT_ANYWAY = 1;
const MOST_NAMED = 8;

export interface ExportNeeds {
  dialogs: Pick<PageDialogs, 'showSaveDialog' | 'askAboutFile'>;
  folder: Pick<ProjectFolder, 'resolveProjectDialogPath'>;
  date: Clock['date'];
  /** Whether the file can be sound or a picture. */
  mayBeMedia(file: string): Promise<boolean>;
}

/** Packs a show with its media into one file, at a place that the operator chooses. */
export async function exportPackage(
  from: DialogPage,
  { dialogs, folder, date, mayBeMedia }: ExportNeeds,
  { pack }: Pick<PackageProcess, 'pack'>,
  show: object,
  projectName: string,
): Promise<PackageExport> {
  const name = sanitizePortableName(projectName);
  const chosen = await dialogs.showSaveDialog(from, {
    title: 'Export Tavolen Package',
    defaultPath: await folder.resolveProjectDialogPath(`${name}.tavlp`),
    filters: [{ name: 'Tavolen Package', extensions: ['tavlp'] }],
  });
  const filePath =
    chosen && (await completedPath(from, dialogs, chosen, withPackageExtension(chosen)));
  if (!filePath) return { canceled: true };

  const media = await findMedia(getLocalMedia(show), mayBeMedia);
  // Compares the cues' own texts, not resolved paths. A file that is there but can't be media was
  // left out of `media`, so it is reported as missing, too.
  const missingMedia = findMissingMedia(show, new Set(media.map(({ source }) => source)));
  if (missingMedia.length > 0 && !(await mayLack(from, dialogs, missingMedia))) {
    // The list tells this apart from a cancelled save dialog, which comes back without one.
    return { canceled: true, missingMedia };
  }
  const createdAt = date().toISOString();
  const packed = await pack({ filePath, show, media, projectName: name, createdAt });
  return { canceled: false, filePath, missingMedia, ...packed };
}

/**
 * `Gala` becomes `Gala.tavlp`, while `Gala.TAVLP` stays as it is.
 */
function withPackageExtension(path: string): string {
  return /\.tavlp$/i.test(path) ? path : `${path}.tavlp`;
}

/**
 * Finds the media that are there. A stranger's show may name any file of this machine, such as a
 * private key, and would take it along: what can't be media is none.
 */
async function findMedia(
  sources: readonly string[],
  mayBeMedia: ExportNeeds['mayBeMedia'],
): Promise<FoundMedium[]> {
  // Holds promises, not answers, so that files looked up at the same time share one look at their
  // folder.
  const fromPackage = new Map<string, Promise<boolean>>();
  const nameOf = async (file: string) => {
    const { dir, base } = path.parse(file);
    const isFromPackage = fromPackage.get(dir) ?? isPackageMedia(dir);
    fromPackage.set(dir, isFromPackage);
    // In the media folder of an imported package, `0003_rain.wav` becomes `rain.wav`; otherwise
    // each new export would put one more number before it. Elsewhere the number belongs to the
    // name and stays.
    return (await isFromPackage) ? nameBeforePackage(base) : base;
  };
  const looks = sources.map(async (source) => {
    const file = path.resolve(source);
    const found = await lookAtFile(file);
    // `mayBeMedia` is asked last, only about files that exist. An empty array stands for a medium
    // left out, and `flat` drops it below.
    if ('error' in found || !found.isFile || !(await mayBeMedia(file))) return [];
    return { source, path: file, name: await nameOf(file), size: found.size };
  });
  return (await Promise.all(looks)).flat();
}

/** Whether an import has put the files of this folder there. */
async function isPackageMedia(folder: string): Promise<boolean> {
  if (path.basename(folder) !== 'media') return false;
  // The manifest lies beside the folder: for `Gala/media` this looks at `Gala/manifest.json`.
  return 'isFile' in (await lookAtFile(path.join(folder, '../manifest.json')));
}

async function mayLack(
  from: DialogPage,
  dialogs: Pick<PageDialogs, 'askAboutFile'>,
  missing: readonly MissingMedia[],
): Promise<boolean> {
  const one = missing.length === 1;
  const named = missing
    .slice(0, MOST_NAMED)
    .map(({ cueId, cueName, source }) => `• ${cueName || `Cue ${cueId}`}\n  ${source}`);
  // Keeps the dialog short: of 11 missing entries, 8 are named and "…and 3 more." follows.
  const more = missing.length - named.length;
  if (more > 0) named.push(`…and ${more} more.`);
  const answer = await dialogs.askAboutFile(from, {
    kind: 'warning',
    title: 'Missing Media',
    message: `${missing.length} referenced media file${one ? ' is' : 's are'} missing.`,
    detail: `Tavolen can still export the project, but those cues will remain unresolved on the destination computer.\n\n${named.join('\n')}`,
    buttons: ['Cancel Export', 'Export Anyway'],
    defaultId: 0,
    cancelId: 0,
  });
  return answer === EXPORT_ANYWAY;
}
