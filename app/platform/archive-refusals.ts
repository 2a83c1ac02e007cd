import { open } from 'node:fs/promises';
import type { Entry } from 'yauzl';

/** What stands in the archives of other programs, and where. Operators may take them for a zip one. */
const OTHER_ARCHIVES: readonly (readonly [kind: string, mark: string, at: number])[] = [
  ['7z', '7z\xbc\xaf', 0],
  ['RAR', 'Rar!', 0],
  ['tar', 'ustar', 257],
  ['gzip', '\x1f\x8b', 0],
  ['xz', '\xfd7zXZ', 0],
];
const WEB_PAGE = /^(\xef\xbb\xbf)?\s*<(!doctype|!--|html|head|body)/i;
/** Nothing that tells the kind of a file stands behind this. */
const BEGINNING_BYTES = 512;

const STORED = 0;
const DEFLATED = 8;

/** Says what a file is whose list of packed files can't be found, and what to do. */
export async function refuseFile(archive: string): Promise<Error> {
  const beginning = await readBeginning(archive);
  if (beginning === '') return new Error(`${archive} is empty. Copy it again.`);
  // The list stands at the end.
  if (beginning.startsWith('PK')) return new Error(`${archive} is cut off. Copy it again.`);
  if (WEB_PAGE.test(beginning)) {
    return new Error(
      `${archive} is a web page that was saved in place of the file. Download the file itself.`,
    );
  }
  const [kind] = OTHER_ARCHIVES.find(([, mark, at]) => beginning.startsWith(mark, at)) ?? [];
  if (kind) return packedAnew(archive, `as ${kind}`);
  return new Error(
    `${archive} holds something else, or is damaged. Choose another file, or copy it again.`,
  );
}

/** Says why a packed file can't be read, and what to do. Null when it can. */
export function refuseEntry(archive: string, entry: Entry): Error | null {
  if (entry.isEncrypted()) return packedAnew(archive, 'with a password');
  if (isLink(entry)) return packedAnew(archive, `and holds a link: ${entry.fileName}`);
  if ([STORED, DEFLATED].includes(entry.compressionMethod)) return null;
  return packedAnew(archive, 'in a way that only such programs can read');
}

/**
 * Says what is damaged, where reading an archive has failed with this error. What the system says of
 * a drive stays as it is.
 */
export function refuseDamage(archive: string, error: unknown, name?: string): unknown {
  if (!(error instanceof Error) || 'syscall' in error) return error;
  return new Error(`${archive} is damaged: ${name ?? error.message}. Copy it again.`);
}

function isLink({ externalFileAttributes }: Entry): boolean {
  const fileType = (externalFileAttributes >>> 16) & 0o170000;
  return fileType === 0o120000;
}

function packedAnew(archive: string, how: string): Error {
  return new Error(
    `${archive} was packed anew by another program, ${how}. Use the file as it was exported.`,
  );
}

/** Each byte as one character. */
async function readBeginning(path: string): Promise<string> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(BEGINNING_BYTES));
    return buffer.toString('latin1', 0, bytesRead);
  } finally {
    await file.close();
  }
}
