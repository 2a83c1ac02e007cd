import { createHash, type Hash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import type { MissingMedia, PackageExport } from '../../bridge/requests/shows';
import { APP_VERSION } from '../../morvane-core/app-version';
import type { Clock } from '../../morvane-core/clock';
import { type ArchiveFile, packArchive } from '../../platform/archive';
import type { Dialogs } from '../../platform/dialogs';
import { completedPath } from '../files/completed-path';
import { lookAtFile } from '../files/look-at';
import { readRefusal } from '../files/refusals';
import { replaceFile } from '../files/replace-file';
import type { ProjectFolder } from '../shows/project-folder';
import {
  getLocalMedia,
  type MediaFile,
  MORVANE_PACKAGE_FORMAT,
  MORVANE_PACKAGE_VERSION,
  nameBeforePackage,
  type PackageManifest,
  type PackagePlan,
  planPackage,
  sanitizePortableName,
} from './package-plan';

/** Media that aren't compressed yet, so that deflating them saves a lot. */
const UNCOMPRESSED = /\.(wave?|bwf|w64|rf64|aif[fc]?|au|snd|caf|bmp|tiff?)$/i;
const EXPORT_ANYWAY = 1;
const MOST_NAMED = 8;

export interface ExportNeeds {
  dialogs: Dialogs;
  folder: Pick<ProjectFolder, 'resolveProjectDialogPath'>;
  date: Clock['date'];
  /** Whether the file can be sound or a picture. */
  mayBeMedia(file: string): Promise<boolean>;
}

/** Packs a show with its media into one file, at a place that the operator chooses. */
export async function exportPackage(
  { dialogs, folder, date, mayBeMedia }: ExportNeeds,
  show: object,
  projectName: string,
): Promise<PackageExport> {
  const name = sanitizePortableName(projectName);
  const chosen = await dialogs.showSaveDialog({
    title: 'Export Tavolen Package',
    defaultPath: await folder.resolveProjectDialogPath(`${name}.tavlp`),
    filters: [{ name: 'Tavolen Package', extensions: ['tavlp'] }],
  });
  const filePath = chosen && (await completedPath(dialogs, chosen, withPackageExtension(chosen)));
  if (!filePath) return { canceled: true };

  const plan = planPackage(show, await findMedia(getLocalMedia(show), mayBeMedia));
  const { missingMedia, externalMedia } = plan;
  if (missingMedia.length > 0 && !(await mayLack(dialogs, missingMedia))) {
    return { canceled: true, missingMedia };
  }

  const now = date();
  await replaceFile(filePath, packArchive(filesOf(plan, name, now), now));
  const { size } = await stat(filePath);
  const mediaCount = plan.media.length;
  return { canceled: false, filePath, size, mediaCount, missingMedia, externalMedia };
}

function withPackageExtension(path: string): string {
  return /\.tavlp$/i.test(path) ? path : `${path}.tavlp`;
}

/**
 * Finds the media that are there, and which of them hold the same. Only files of the same size can,
 * so only they are read. A stranger's show may name any file of this machine, such as a private key,
 * and would take it along: what can't be media is none.
 */
async function findMedia(
  sources: readonly string[],
  mayBeMedia: ExportNeeds['mayBeMedia'],
): Promise<Map<string, MediaFile>> {
  const fromPackage = new Map<string, Promise<boolean>>();
  const nameOf = async (file: string) => {
    const { dir, base } = path.parse(file);
    const isFromPackage = fromPackage.get(dir) ?? isPackageMedia(dir);
    fromPackage.set(dir, isFromPackage);
    return (await isFromPackage) ? nameBeforePackage(base) : base;
  };
  const looks = sources.map(async (source) => {
    const file = path.resolve(source);
    // Looked at from here, a drive that is gone would hold up the files of a running show.
    const found = await lookAtFile(file);
    if ('error' in found || !found.isFile || !(await mayBeMedia(file))) return [];
    return { source, path: file, name: await nameOf(file), size: found.size };
  });
  const files = (await Promise.all(looks)).flat();
  const sizes = [...new Map(files.map(({ path, size }) => [path, size])).values()].sort();
  const shared = new Set(sizes.filter((size, i) => size === sizes[i - 1]));

  const media = new Map<string, MediaFile>();
  for (const { source, ...file } of files) {
    const content = shared.has(file.size) ? await sha256File(file.path) : file.path;
    media.set(source, { ...file, content });
  }
  return media;
}

/** Whether an import has put the files of this folder there. */
async function isPackageMedia(folder: string): Promise<boolean> {
  if (path.basename(folder) !== 'media') return false;
  return 'isFile' in (await lookAtFile(path.join(folder, '../manifest.json')));
}

async function sha256File(file: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const _ of readHashed(file, hash));
  return hash.digest('hex');
}

/** The manifest comes last, since it tells what was packed. */
function filesOf(plan: PackagePlan, projectName: string, now: Date): ArchiveFile[] {
  const projectFile = `project/${projectName}.tavl`;
  const hashes = new Map<string, Hash>();
  const manifest = (): PackageManifest => ({
    packageFormat: MORVANE_PACKAGE_FORMAT,
    formatVersion: MORVANE_PACKAGE_VERSION,
    morvaneVersion: APP_VERSION,
    projectName,
    createdAt: now.toISOString(),
    projectFile,
    media: plan.media.map((media) => ({
      ...media,
      sha256: hashes.get(media.packagedPath)?.digest('hex') ?? '',
    })),
    missingMedia: plan.missingMedia,
    externalMedia: plan.externalMedia,
  });
  return [
    json(projectFile, () => plan.show),
    ...plan.media.map(({ packagedPath, originalPath, size }) => ({
      name: packagedPath,
      compress: UNCOMPRESSED.test(packagedPath),
      size,
      content() {
        const hash = createHash('sha256');
        hashes.set(packagedPath, hash);
        return readHashed(originalPath, hash);
      },
    })),
    json('manifest.json', manifest),
  ];
}

function json(name: string, document: () => object): ArchiveFile {
  return {
    name,
    compress: true,
    content: () => [Buffer.from(JSON.stringify(document(), null, 2))],
  };
}

async function* readHashed(file: string, hash: Hash): AsyncGenerator<Buffer> {
  try {
    for await (const chunk of createReadStream(file)) {
      hash.update(chunk);
      yield chunk;
    }
  } catch (error) {
    throw readRefusal(file, error);
  }
}

async function mayLack(dialogs: Dialogs, missing: readonly MissingMedia[]): Promise<boolean> {
  const one = missing.length === 1;
  const named = missing
    .slice(0, MOST_NAMED)
    .map(({ cueId, cueName, source }) => `• ${cueName || `Cue ${cueId}`}\n  ${source}`);
  const more = missing.length - named.length;
  if (more > 0) named.push(`…and ${more} more.`);
  const answer = await dialogs.showMessageBox({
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
