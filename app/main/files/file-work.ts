import type { BigIntStats } from 'node:fs';
import { rm, stat } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { ReadableStream, TextEncoderStream } from 'node:stream/web';
import { readJsonText } from './read-text';
import { replaceFile } from './replace-file';

export interface Found {
  isFile: boolean;
  isFolder: boolean;
  size: number;
  modifiedMs: number;
  /** Stays when the file is renamed or written over; empty where the drive can't tell. */
  fileNumber: string;
  /** The same for all paths that lead to this file; empty where the drive can't tell. */
  identity: string;
}

/** What stands at a path, or why nobody can tell. */
export type FileLook = Found | { error: string; isMissing: boolean };

/** What whoever does the work has to do with whoever wants it. */
export interface Wish {
  /** Says that the drive still answers. */
  giveSign(): void;
  /** Whether somebody still waits for the end of the work. */
  isWanted(): boolean;
  /** The text to write. */
  pieces: AsyncIterable<string> | Iterable<string>;
}

/** A slow drive takes a few seconds for that. With all of a big show, it would seem to be gone. */
const BETWEEN_SIGNS = 8 * 2 ** 20;

/** What a drive can hold up for minutes. `file-process.ts` has another process do it. */
export const fileWork = {
  async look(path: string): Promise<FileLook> {
    try {
      return foundBy(await stat(path, { bigint: true }));
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      return { error: message, isMissing: code === 'ENOENT' || code === 'ENOTDIR' };
    }
  },

  read: (path: string, { giveSign }: Wish): Promise<string> => readJsonText(path, giveSign),

  async remove(path: string): Promise<void> {
    await rm(path, { force: true });
  },

  async write(path: string, { pieces, giveSign, isWanted }: Wish): Promise<void> {
    const text = async function* () {
      for await (const piece of pieces) {
        giveSign();
        yield piece;
      }
    };
    await replaceFile(path, encoded(text()), {
      async placing(takePlace) {
        if (isWanted()) await takePlace();
      },
      mostUnflushed: BETWEEN_SIGNS,
    });
  },
};

/** Windows numbers its files beyond what a plain number holds. */
function foundBy(stats: BigIntStats): Found {
  const { dev, ino, size, mtimeNs } = stats;
  const fileNumber = ino === 0n ? '' : `${dev},${ino}`;
  return {
    isFile: stats.isFile(),
    isFolder: stats.isDirectory(),
    size: Number(size),
    modifiedMs: Number(mtimeNs) / 1e6,
    fileNumber,
    // A copy of a whole stick has the stick's numbers, but may have been changed since.
    identity: fileNumber && [fileNumber, size, mtimeNs].join(),
  };
}

/** Piece by piece: as a whole, a big show would take long. A sign may lie in two pieces. */
function encoded(pieces: AsyncIterable<string>): Readable {
  return Readable.fromWeb(ReadableStream.from(pieces).pipeThrough(new TextEncoderStream()));
}
