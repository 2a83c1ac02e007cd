import { rename, stat } from 'node:fs/promises';
import path from 'node:path';
import type { ExternalMedia, ImportedPackage, MissingMedia } from '../../bridge/requests/shows';
import { parseJson } from '../../morvane-core/parse-json';
import { isRecord, recordOf, textOf } from '../../morvane-core/settings/stored-values';
import { parseShow } from '../../morvane-core/shows/show-document';
import { unpackArchive } from '../../platform/archive';
import { errorCode } from '../files/error-code';
import { exists } from '../files/exists';
import { readJsonText } from '../files/read-text';
import { readRefusal, writeRefusal } from '../files/refusals';
import { insist, replaceFile, withTemporary } from '../files/replace-file';
import {
  MORVANE_PACKAGE_FORMAT,
  MORVANE_PACKAGE_VERSION,
  type PackageManifest,
  pathInPackage,
  rewriteImportedPackageMedia,
  sanitizePortableName,
} from './package-plan';

export interface ToUnpack {
  packagePath: string;
  /** Where the show's new folder is to stand. */
  projects: string;
}

export type UnpackedPackage = Omit<Extract<ImportedPackage, { canceled: false }>, 'waitedMs'>;

/** A list of 10,000 media takes a tenth of that, a show of 5,000 cues a fifth. */
const LARGEST = {
  manifest: { bytes: 16 * 2 ** 20, values: 1_000_000 },
  show: { bytes: 64 * 2 ** 20, values: 4_000_000 },
};

/** Unpacks a package into a folder of its own. Throws what isn't right with it. */
export function unpackPackage(order: ToUnpack): Promise<UnpackedPackage> {
  const target = path.join(order.projects, 'Tavolen import');
  return withTemporary(target, (unpacked) => unpackInto(unpacked, order));
}

/** `unpacked` becomes the show's folder when all is right. */
async function unpackInto(
  unpacked: string,
  { packagePath, projects }: ToUnpack,
): Promise<UnpackedPackage> {
  const files = await unpackArchive(packagePath, unpacked, placeOf).catch((error) => {
    throw (
      nameRefusal(packagePath, error) ?? writeRefusal(unpacked, readRefusal(packagePath, error))
    );
  });
  const textIn = (file: string, kind: keyof typeof LARGEST) =>
    readTextWithin(path.join(unpacked, file), LARGEST[kind]);
  if (!files.includes('manifest.json')) {
    throw new Error('This package does not contain a Tavolen-compatible manifest.');
  }
  const manifest = checkManifest(parseJson(await textIn('manifest.json', 'manifest')));
  const projectFile = pathInPackage(textOf(manifest.projectFile)) ?? '';
  if (!files.includes(projectFile)) {
    throw new Error('The packaged Tavolen project file is missing.');
  }
  const packaged = parseShow(await textIn(projectFile, 'show'));

  const name = sanitizePortableName(textOf(manifest.projectName, path.parse(projectFile).name));
  // A dot at the beginning would name a hidden folder, and in such folders other programs keep
  // their secrets and what they start.
  const visible = sanitizePortableName(name.replace(/^[. ]+/, ''));
  const importFolder = await uniqueDirectoryPath(path.join(projects, visible));
  const { show, missingMedia } = rewriteImportedPackageMedia(
    isRecord(packaged) ? packaged : { cues: packaged },
    importFolder,
    files,
  );
  await replaceFile(path.join(unpacked, projectFile), JSON.stringify(show, null, 2));
  await insist(() => rename(unpacked, importFolder));
  return {
    canceled: false,
    path: path.join(importFolder, projectFile),
    data: JSON.stringify(show),
    packagePath,
    importFolder,
    mediaCount: recordsOf(manifest.media).length,
    missingMedia: [...recordsOf(manifest.missingMedia).map(toMissing), ...missingMedia],
    externalMedia: recordsOf(manifest.externalMedia).map(toExternal),
  };
}

/** The error that says which name in the package its drive can't take; null for any other fault. */
function nameRefusal(packagePath: string, error: unknown): Error | null {
  const name = path.basename(textOf(recordOf(error).path));
  const advice = 'Rename the file where the package comes from, and export the show again.';
  switch (errorCode(error)) {
    case 'ENAMETOOLONG':
      return new Error(`A name in ${packagePath} is too long for this drive: ${name}. ${advice}`);
    case 'EEXIST':
      return new Error(`Two names in ${packagePath} become one on this drive: ${name}. ${advice}`);
    default:
      return null;
  }
}

function placeOf(name: string): string {
  const place = pathInPackage(name);
  if (place === null) throw new Error(`The archive holds an unsafe path: ${name}`);
  return place;
}

/**
 * Reads a JSON text of the package. Refuses one that would take long to read, since a small package
 * can hold a huge one.
 */
async function readTextWithin(
  file: string,
  largest: { bytes: number; values: number },
): Promise<string> {
  const tooLarge = new Error(`The package is too large: ${path.basename(file)}`);
  if ((await stat(file)).size > largest.bytes) throw tooLarge;
  const text = await readJsonText(file);
  // Each value of a JSON text comes after one of these signs.
  let values = 0;
  for (const _ of text.matchAll(/[,[{]/g)) values += 1;
  if (values > largest.values) throw tooLarge;
  return text;
}

function checkManifest(value: unknown): Partial<PackageManifest> {
  const manifest: Partial<PackageManifest> = recordOf(value);
  if (manifest.packageFormat !== MORVANE_PACKAGE_FORMAT) {
    throw new Error('This is not a supported Tavolen package.');
  }
  const version = Number(manifest.formatVersion) || 0;
  if (version > MORVANE_PACKAGE_VERSION) {
    throw new Error(`This package requires a newer Tavolen package format (v${version}).`);
  }
  return manifest;
}

async function uniqueDirectoryPath(base: string): Promise<string> {
  let free = base;
  for (let number = 2; await exists(free); number++) free = `${base} (${number})`;
  return free;
}

/** Whoever wrote the manifest may have put anything there. */
function recordsOf(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

const toMissing = ({ cueId, cueName, source }: Record<string, unknown>): MissingMedia => ({
  cueId: textOf(cueId),
  cueName: textOf(cueName),
  source: textOf(source),
});

const toExternal = ({ cueId, source }: Record<string, unknown>): ExternalMedia => ({
  cueId: textOf(cueId),
  source: textOf(source),
});
