import path from 'node:path';
import type { ExternalMedia, MissingMedia } from '../../bridge/requests/shows';
import { isRecord, textOf } from '../../morvane-core/settings/stored-values';
import { getStoredLists } from '../../morvane-core/shows/show-document';

export const MORVANE_PACKAGE_FORMAT = 'Morvane.MVPACK';
export const MORVANE_PACKAGE_VERSION = 1;
/** In a packaged show it stands before the path that a cue's file has in the archive. */
const MORVANE_PACKAGE_MEDIA_PREFIX = '__MVPACK_MEDIA__/';

export interface PackageManifest {
  packageFormat: typeof MORVANE_PACKAGE_FORMAT;
  formatVersion: number;
  morvaneVersion: string;
  projectName: string;
  /** ISO 8601. */
  createdAt: string;
  /** The show's path in the archive. */
  projectFile: string;
  media: (PackagedMedia & { sha256: string })[];
  missingMedia: MissingMedia[];
  externalMedia: ExternalMedia[];
}

type Cue = Record<string, unknown>;

/** A file of this machine that cues play. */
export interface MediaFile {
  path: string;
  /** Without the number that an earlier package has put before it. */
  name: string;
  size: number;
  /** A text that is the same for files with the same content. */
  content: string;
}

export interface PackagedMedia {
  packagedPath: string;
  originalPath: string;
  fileName: string;
  size: number;
}

export interface PackagePlan {
  /** The show, whose cues name their media in the archive. */
  show: object;
  media: PackagedMedia[];
  missingMedia: MissingMedia[];
  externalMedia: ExternalMedia[];
}

/** The files of this machine that the show's cues play, as they name them. */
export function getLocalMedia(show: object): string[] {
  const sources = getProjectCueObjects(show).map(sourceOf);
  return [...new Set(sources.filter((source) => kindOf(source) === 'local'))];
}

/** The cues whose media aren't among those that were found, by the texts that name them. */
export function findMissingMedia(
  show: object,
  found: Pick<ReadonlySet<string>, 'has'>,
): MissingMedia[] {
  return getProjectCueObjects(show)
    .filter((cue) => kindOf(sourceOf(cue)) === 'local' && !found.has(sourceOf(cue)))
    .map((cue) => ({ ...named(cue), source: textOf(cue.file) }));
}

/** `files` holds what was found of the local media, by the text that names it. */
export function planPackage(show: object, files: ReadonlyMap<string, MediaFile>): PackagePlan {
  const media = new Map<string, PackagedMedia>();
  for (const file of files.values()) {
    if (!media.has(file.content)) media.set(file.content, packaged(file, media.size + 1));
  }
  const packagedPathOf = (source: string) =>
    media.get(files.get(source)?.content ?? '')?.packagedPath;

  const cues = getProjectCueObjects(show);
  return {
    show: withCues(show, (cue) => {
      const packagedPath = packagedPathOf(sourceOf(cue));
      return packagedPath ? { ...cue, file: MORVANE_PACKAGE_MEDIA_PREFIX + packagedPath } : cue;
    }),
    media: [...media.values()],
    missingMedia: findMissingMedia(show, files),
    externalMedia: cues
      .filter((cue) => kindOf(sourceOf(cue)) === 'external')
      .map((cue) => ({ cueId: named(cue).cueId, source: textOf(cue.file) })),
  };
}

/**
 * Points the cues of a packaged show at their media, once these files lie in the folder. Answers
 * also what is missing.
 */
export function rewriteImportedPackageMedia(
  show: object,
  folder: string,
  files: readonly string[],
): { show: object; missingMedia: MissingMedia[] } {
  const packagedPathOf = (cue: Cue) =>
    pathInPackage(sourceOf(cue).slice(MORVANE_PACKAGE_MEDIA_PREFIX.length));
  const isPackaged = (cue: Cue) => kindOf(sourceOf(cue)) === 'packaged';
  const unpacked = new Set(files);

  return {
    show: withCues(show, (cue) => {
      if (!isPackaged(cue)) return cue;
      const media = packagedPathOf(cue);
      return { ...cue, file: media === null ? '' : path.join(folder, media) };
    }),
    missingMedia: getProjectCueObjects(show)
      .filter(isPackaged)
      .flatMap((cue) => {
        const media = packagedPathOf(cue);
        if (media === null) {
          return { ...named(cue), source: sourceOf(cue), reason: 'Unsafe package path' };
        }
        const source = path.join(folder, media);
        return unpacked.has(media)
          ? []
          : { ...named(cue), source, reason: 'Packaged media missing' };
      }),
  };
}

/** The name that a file had before it was packed. */
export function nameBeforePackage(name: string): string {
  return name.replace(/^\d{4,}_(?=.)/, '');
}

/**
 * Where a path of the archive lies once it is unpacked, by names that every system takes; null when
 * it would lead out of the folder.
 */
export function pathInPackage(name: string): string | null {
  const normal = path.posix.normalize(name.replaceAll('\\', '/'));
  if (/^(\.\.(\/|$)|\/|[a-z]:)/i.test(normal)) return null;
  return normal.replace(/[^/]+/g, (part) => sanitizePortableName(part, '_'));
}

/** Windows takes these names for devices, whatever follows behind a dot. */
const DEVICE = /^(con|prn|aux|nul|conin\$|conout\$|(com|lpt)[\d¹²³])(?= *(\.|$))/i;

/**
 * A name that every system takes for a file or folder. On Windows, one that ends with a dot can't be
 * opened by other programs, and some names are devices.
 */
export function sanitizePortableName(name: string, fallback = 'Tavolen Project'): string {
  const clean = name
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no system takes them
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/[. ]+$/, '')
    .trim();
  return clean.replace(DEVICE, '$&_') || fallback;
}

/** Each cue once, though the first list may stand in a show twice. */
function getProjectCueObjects(show: object): Cue[] {
  return getStoredLists(show).flatMap(({ cues }) =>
    Array.isArray(cues) ? cues.filter(isRecord) : [],
  );
}

/** Changes every cue, also where it stands a second time. */
function withCues(show: object, change: (cue: Cue) => Cue): object {
  const changed = <Holder extends object>(holder: Holder) =>
    'cues' in holder && Array.isArray(holder.cues)
      ? { ...holder, cues: holder.cues.map((cue) => (isRecord(cue) ? change(cue) : cue)) }
      : holder;
  const { cuelists } = show as Cue;
  return Array.isArray(cuelists)
    ? {
        ...changed(show),
        cuelists: cuelists.map((list) => (isRecord(list) ? changed(list) : list)),
      }
    : changed(show);
}

const sourceOf = (cue: Cue) => textOf(cue.file).trim();

function kindOf(source: string): 'none' | 'packaged' | 'external' | 'local' {
  if (!source) return 'none';
  if (source.startsWith(MORVANE_PACKAGE_MEDIA_PREFIX)) return 'packaged';
  return /^(https?|blob|data|file):/i.test(source) ? 'external' : 'local';
}

const named = (cue: Cue) => ({
  cueId: textOf(cue.id, textOf(cue.number)),
  cueName: textOf(cue.name),
});

function packaged(file: MediaFile, number: number): PackagedMedia {
  const { path: originalPath, name: ownName, size } = file;
  const { name, ext, base } = path.parse(ownName);
  const clean = sanitizePortableName(name, 'media').slice(0, 80);
  // A character that was cut in half would come back as another one.
  const whole = clean.replace(/[\uD800-\uDBFF]$/, '');
  const fileName = `${String(number).padStart(4, '0')}_${whole}${sanitizePortableName(ext, '')}`;
  return { packagedPath: `media/${fileName}`, originalPath, fileName: base, size };
}
