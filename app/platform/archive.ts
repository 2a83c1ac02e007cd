import { createWriteStream } from 'node:fs';
import { mkdir, statfs } from 'node:fs/promises';
import path from 'node:path';
import { pipeline, Readable, setDefaultHighWaterMark } from 'node:stream';
import { pipeline as passed } from 'node:stream/promises';
import { crc32, createDeflateRaw } from 'node:zlib';
import type { Entry, ZipFile } from 'yauzl';
import { refuseDamage, refuseEntry, refuseFile } from './archive-refusals';
import { directory, fileDescriptor, fileHeader, LARGE, type PackedFile } from './zip-records';

// Node 20 reads files in pieces of 16 KB, with which unpacking takes twice as long. Later versions
// read such large pieces anyway.
setDefaultHighWaterMark(false, 64 * 1024);

/** One file of an archive. */
export interface ArchiveFile {
  /** Its path in the archive, with slashes. */
  name: string;
  /** Costs ten times as much as copying, and makes nothing smaller that is compressed already. */
  compress: boolean;
  /**
   * Has to be known for large files. A file that has another size by then breaks the archive off.
   */
  size?: number;
  /** Called once all files before it are in the archive. */
  content(): AsyncIterable<Buffer> | Iterable<Buffer>;
}

/** A zip archive that is made while it is read. */
export function packArchive(files: readonly ArchiveFile[], modified: Date): Readable {
  // Reading goes on while the disk is busy writing.
  return Readable.from(pack(files, modified), { objectMode: false, highWaterMark: 2 ** 20 });
}

async function* pack(files: readonly ArchiveFile[], modified: Date): AsyncGenerator<Buffer> {
  const packed: PackedFile[] = [];
  let offset = 0;
  for (const { name, compress, size, content } of files) {
    const isLarge = (size ?? 0) > LARGE;
    const file = { name, compress, isLarge, modified, offset, sum: 0, size: 0, packedSize: 0 };
    const header = fileHeader(file);
    yield header;

    async function* measured() {
      for await (const chunk of content()) {
        file.sum = crc32(chunk, file.sum);
        file.size += chunk.length;
        yield chunk;
      }
    }
    const stored = compress ? pipeline(measured, createDeflateRaw(), () => {}) : measured();
    for await (const chunk of stored) {
      file.packedSize += chunk.length;
      yield chunk;
    }
    if (size !== undefined && size !== file.size) {
      throw new Error(`A file has changed while it was packed: ${name}`);
    }
    const descriptor = fileDescriptor(file);
    yield descriptor;
    offset += header.length + file.packedSize + descriptor.length;
    packed.push(file);
  }
  yield directory(packed, offset);
}

/** A disk without room would break more than the unpacking, such as the next save. */
const KEPT_FREE_MB = 200;

/**
 * Unpacks a zip archive into the folder and answers the paths of its files, with slashes. `placeOf`
 * says where a path of the archive comes to lie in the folder. What would lie outside it, a link and
 * a damaged file all break it off. One that would fill the disk is refused at once.
 */
export async function unpackArchive(
  archive: string,
  folder: string,
  placeOf: (name: string) => string = path.posix.normalize,
): Promise<string[]> {
  const zip = await openArchive(archive);
  const names: string[] = [];
  try {
    const entries = await listEntries(archive, zip);
    await mkdir(folder, { recursive: true });
    await insistOnRoom(folder, entries);
    for (const entry of entries) {
      const place = placeOf(entry.fileName);
      const target = path.join(folder, place);
      if (entry.fileName.endsWith('/')) {
        await mkdir(target, { recursive: true });
        continue;
      }
      await mkdir(path.dirname(target), { recursive: true });
      try {
        const content = await zip.openReadStreamPromise(entry);
        const file = createWriteStream(target, { flags: 'wx', flush: true });
        await passed(content, checked(entry), file);
      } catch (error) {
        throw refuseDamage(archive, error, entry.fileName);
      }
      names.push(place);
    }
  } finally {
    zip.close();
  }
  return names;
}

async function openArchive(archive: string): Promise<ZipFile> {
  // Loaded here, since the start needn't wait for it: most evenings unpack nothing.
  const { openPromise } = await import('yauzl');
  return openPromise(archive, { autoClose: false }).catch(async (error) => {
    throw 'code' in error ? error : await refuseFile(archive);
  });
}

/** All that the archive holds. Throws when any of it can't be unpacked. */
async function listEntries(archive: string, zip: ZipFile): Promise<Entry[]> {
  const entries: Entry[] = [];
  try {
    for await (const entry of zip.eachEntry()) entries.push(entry);
  } catch (error) {
    throw refuseDamage(archive, error);
  }
  for (const entry of entries) {
    const refusal = refuseEntry(archive, entry);
    if (refusal) throw refusal;
  }
  return entries;
}

/** Goes by the sizes that the archive names. A file that turns out larger breaks the unpacking off. */
async function insistOnRoom(folder: string, entries: readonly Entry[]): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  const size = entries.reduce((sum, { uncompressedSize }) => sum + uncompressedSize, 0);
  const needed = Math.ceil(size / 1e6);
  const free = Math.floor((bavail * bsize) / 1e6);
  if (needed + KEPT_FREE_MB <= free) return;
  throw new Error(
    `There is not enough room on the disk: ${needed} MB are to be unpacked, and ${KEPT_FREE_MB} MB have to stay free. Only ${free} MB are.`,
  );
}

/** Passes the content on, and fails at its end when it isn't what was packed. */
function checked({ crc32: expected }: Entry) {
  return async function* (content: AsyncIterable<Buffer>) {
    let sum = 0;
    for await (const chunk of content) {
      sum = crc32(chunk, sum);
      yield chunk;
    }
    if (sum !== expected) throw new Error('This is not what was packed.');
  };
}
