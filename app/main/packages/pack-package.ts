import { createHash, type Hash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { PackageExport } from '../../bridge/requests/shows';
import { APP_VERSION } from '../../morvane-core/app-version';
import { type ArchiveFile, packArchive } from '../../platform/archive';
import { readRefusal } from '../files/refusals';
import { replaceFile } from '../files/replace-file';
import {
  type MediaFile,
  MORVANE_PACKAGE_FORMAT,
  MORVANE_PACKAGE_VERSION,
  type PackageManifest,
  type PackagePlan,
  planPackage,
} from './package-plan';

/** Media that aren't compressed yet, so that deflating them saves a lot. */
const UNCOMPRESSED = /\.(wave?|bwf|w64|rf64|aif[fc]?|au|snd|caf|bmp|tiff?)$/i;

/** A file that is there, with the text by which the show's cues name it. */
export interface FoundMedium extends Omit<MediaFile, 'content'> {
  source: string;
}

export interface ToPack {
  filePath: string;
  show: object;
  media: readonly FoundMedium[];
  projectName: string;
  /** ISO 8601. */
  createdAt: string;
}

export type PackedPackage = Pick<
  Extract<PackageExport, { canceled: false }>,
  'size' | 'mediaCount' | 'externalMedia'
>;

/** A slow stick takes some seconds for that. With all of a package, it would seem to be gone. */
const MOST_UNFLUSHED = 16 * 2 ** 20;

/** Writes a show with these media into one file. `goesOn` hears of each piece that was read. */
export async function packPackage(order: ToPack, goesOn: () => void): Promise<PackedPackage> {
  const { filePath, show, media, createdAt } = order;
  const read = readHashed(goesOn);
  const plan = planPackage(show, await withContents(media, read));
  const archive = packArchive(filesOf(plan, order, read), new Date(createdAt));
  await replaceFile(filePath, archive, { mostUnflushed: MOST_UNFLUSHED });
  const { size } = await stat(filePath);
  return { size, mediaCount: plan.media.length, externalMedia: plan.externalMedia };
}

/** Tells which media hold the same. Only files of the same size can, so only they are read. */
async function withContents(
  files: readonly FoundMedium[],
  read: ReadHashed,
): Promise<Map<string, MediaFile>> {
  const sizes = [...new Map(files.map(({ path, size }) => [path, size])).values()].sort();
  const shared = new Set(sizes.filter((size, i) => size === sizes[i - 1]));
  const media = new Map<string, MediaFile>();
  for (const { source, ...file } of files) {
    const content = shared.has(file.size) ? await sha256File(file.path, read) : file.path;
    media.set(source, { ...file, content });
  }
  return media;
}

async function sha256File(file: string, read: ReadHashed): Promise<string> {
  const hash = createHash('sha256');
  for await (const _ of read(file, hash));
  return hash.digest('hex');
}

/** The manifest comes last, since it tells what was packed. */
function filesOf(
  plan: PackagePlan,
  { projectName, createdAt }: ToPack,
  read: ReadHashed,
): ArchiveFile[] {
  const projectFile = `project/${projectName}.tavl`;
  const hashes = new Map<string, Hash>();
  const manifest = (): PackageManifest => ({
    packageFormat: MORVANE_PACKAGE_FORMAT,
    formatVersion: MORVANE_PACKAGE_VERSION,
    morvaneVersion: APP_VERSION,
    projectName,
    createdAt,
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
        return read(originalPath, hash);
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

type ReadHashed = (file: string, hash: Hash) => AsyncIterable<Buffer>;

const readHashed = (goesOn: () => void): ReadHashed =>
  async function* (file, hash) {
    try {
      for await (const chunk of createReadStream(file)) {
        hash.update(chunk);
        goesOn();
        yield chunk;
      }
    } catch (error) {
      throw readRefusal(file, error);
    }
  };
