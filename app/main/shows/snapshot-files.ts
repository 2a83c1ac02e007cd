import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { createQueue } from '../../morvane-core/queue';
import { writeRefusal } from '../files/refusals';
import { insist, replaceFile } from '../files/replace-file';

const ENDING = '.recovery.json';

export interface SnapshotFile {
  id: string;
  file: string;
  /** Milliseconds since the epoch. */
  updatedAt: number;
}

/** The files of snapshots, at most one for each id. */
export interface SnapshotFiles {
  /**
   * Writes a snapshot in the place of the last one. Answers where it stands; null when there was no
   * text after all, or when it was cleared before it was whole.
   */
  write(id: string, text: () => Promise<Iterable<string> | null>): Promise<string | null>;
  /** Waits for no snapshot that is being written: that one won't take its place any more. */
  clear(id: string): Promise<void>;
  /** What is there once all that was ordered before is done. */
  newestFirst(): Promise<SnapshotFile[]>;
}

export function createSnapshotFiles(folder: string): SnapshotFiles {
  const fileOf = (id: string) => join(folder, `${id}${ENDING}`);
  /** The latest order to write each snapshot, until that is done or the snapshot is cleared. */
  const wanted = new Map<string, object>();
  /** To write a big one takes long. It is written beside its place. */
  const writeQueue = createQueue();
  /**
   * To take its place, or to go from there, takes a moment. So these wait for each other alone, and
   * no snapshot appears just after it was cleared.
   */
  const placeQueue = createQueue();

  return {
    async write(id, text) {
      const order = {};
      // Noted before anything else can come, such as the order to clear it.
      wanted.set(id, order);
      let file: string | null = null;
      const placing = (takePlace: () => Promise<void>) =>
        placeQueue(async () => {
          if (wanted.get(id) !== order) return;
          await takePlace();
          file = fileOf(id);
        });
      try {
        await writeQueue(async () => {
          const pieces = await text();
          if (!pieces) return;
          await mkdir(folder, { recursive: true }).catch((error) => {
            throw writeRefusal(folder, error);
          });
          await replaceFile(fileOf(id), Readable.from(pieces), { placing });
        });
      } finally {
        if (wanted.get(id) === order) wanted.delete(id);
      }
      return file;
    },

    async clear(id) {
      wanted.delete(id);
      await placeQueue(() => insist(() => rm(fileOf(id), { force: true })));
    },

    async newestFirst() {
      await writeQueue(async () => {});
      await placeQueue(async () => {});
      const names = await readdir(folder).catch(() => []);
      const snapshots = names
        .filter((name) => name.endsWith(ENDING))
        .map(async (name) => {
          const file = join(folder, name);
          const { mtimeMs } = await stat(file);
          return { id: name.slice(0, -ENDING.length), file, updatedAt: mtimeMs };
        });
      const found = await Promise.all(snapshots.map((one) => one.catch(() => [])));
      return found.flat().sort((a, b) => b.updatedAt - a.updatedAt);
    },
  };
}
