import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { type Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { crc32 } from 'node:zlib';
import { type Entry, openPromise } from 'yauzl';
import { ZipFile } from 'yazl';

/** One file of an archive. */
export interface ArchiveFile {
  /** Its path in the archive, with slashes. */
  name: string;
  /** Costs ten times as much as copying, and makes nothing smaller that is compressed already. */
  compress: boolean;
  /** When it is known ahead, a file that has changed since breaks the archive off. */
  size?: number;
  /** Called once all files before it are in the archive. */
  open(): Readable;
}

/** A zip archive that is made while it is read. */
export function packArchive(files: readonly ArchiveFile[]): Readable {
  const zip = new ZipFile();
  const archive = zip.outputStream as Readable;
  zip.on('error', (error) => archive.destroy(error));
  for (const { name, open, ...options } of files) {
    zip.addReadStreamLazy(name, options, (take) => {
      const content = open();
      archive.once('close', () => content.destroy());
      take(null, content);
    });
  }
  zip.end();
  return archive;
}

/**
 * Unpacks a zip archive into the folder and answers the paths of its files, with slashes. What
 * would lie outside the folder, a link and a damaged file all break it off.
 */
export async function unpackArchive(archive: string, folder: string): Promise<string[]> {
  const zip = await openPromise(archive);
  const names: string[] = [];
  try {
    for await (const entry of zip.eachEntry()) {
      if (isLink(entry)) throw new Error(`The archive holds a link: ${entry.fileName}`);
      const target = path.join(folder, entry.fileName);
      if (entry.fileName.endsWith('/')) {
        await mkdir(target, { recursive: true });
        continue;
      }
      await mkdir(path.dirname(target), { recursive: true });
      const content = await zip.openReadStreamPromise(entry);
      await pipeline(content, checked(entry), createWriteStream(target, { flags: 'wx' }));
      names.push(path.posix.normalize(entry.fileName));
    }
  } finally {
    zip.close();
  }
  return names;
}

function isLink({ externalFileAttributes }: Entry): boolean {
  const fileType = (externalFileAttributes >>> 16) & 0o170000;
  return fileType === 0o120000;
}

/** Passes the content on and fails at its end when it isn't what was packed. */
function checked(entry: Entry): Transform {
  let sum = 0;
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      sum = crc32(chunk, sum);
      done(null, chunk);
    },
    flush(done) {
      done(sum === entry.crc32 ? null : new Error(`The archive is damaged: ${entry.fileName}`));
    },
  });
}
