import { createHash } from 'node:crypto';
import { constants, rmSync } from 'node:fs';
import {
  access,
  type FileHandle,
  open,
  readdir,
  readlink,
  realpath,
  rename,
  rm,
  stat,
  writeFile,
} from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { Readable } from 'node:stream';
import { setTimeout } from 'node:timers/promises';
import { errorCode } from './error-code';
import { writeRefusal } from './refusals';

/**
 * Files that are being written. When the program ends before they are in their places, it deletes
 * them.
 */
const temporaries = new Set<string>();
process.on('exit', () => {
  for (const temporary of temporaries) {
    try {
      rmSync(temporary, { recursive: true, force: true });
    } catch {
      // The next replacement of the same file tries again.
    }
  }
});

/** The last replacement of each file that is under way. */
const underWay = new Map<string, Promise<void>>();

interface Replacing {
  /** Gets the last step, which puts the new file in its place, and may leave it out. */
  placing: (takePlace: () => Promise<void>) => Promise<void>;
  /** After so many bytes the drive has to have them, which makes big files slower. */
  mostUnflushed: number;
}

/**
 * Replaces the file at `path` in one step: at any moment it holds the old content or the new one,
 * whole. A failure leaves the old one, and says why in words. Several replacements of one file happen
 * in order.
 */
export function replaceFile(
  path: string,
  content: string | Uint8Array | Readable,
  { placing = (takePlace) => takePlace(), mostUnflushed = Infinity }: Partial<Replacing> = {},
): Promise<void> {
  const key = resolve(path);
  // A stream that breaks while it waits for its turn says so again when it is read.
  if (content instanceof Readable) content.on('error', () => {});

  const before = underWay.get(key) ?? Promise.resolve();
  const replaced = before
    .catch(() => {})
    .then(() => replace(key, content, { placing, mostUnflushed }));
  underWay.set(key, replaced);
  const forget = () => {
    if (underWay.get(key) === replaced) underWay.delete(key);
  };
  replaced.then(forget, forget);
  return replaced;
}

async function replace(
  path: string,
  content: string | Uint8Array | Readable,
  { placing, mostUnflushed }: Replacing,
): Promise<void> {
  let target = path;
  try {
    target = await followLinks(path);
    const mode = await modeOfWritable(target);
    await withTemporary(target, async (temporary) => {
      await writeFlushed(temporary, content, mostUnflushed, mode);
      await placing(() => insist(() => rename(temporary, target)));
    });
    await flushFolder(dirname(target));
  } catch (error) {
    throw writeRefusal(target, error);
  } finally {
    if (content instanceof Readable) content.destroy();
  }
}

async function writeFlushed(
  path: string,
  content: string | Uint8Array | Readable,
  mostUnflushed: number,
  mode?: number,
): Promise<void> {
  const file = await open(path, 'w', mode);
  try {
    // Refused on drives that know no permissions, such as many USB sticks and network drives.
    if (mode !== undefined) await file.chmod(mode).catch(() => {});
    let unflushed = 0;
    for await (const piece of content instanceof Readable ? content : [content]) {
      await writeFile(file, piece);
      unflushed += piece.length;
      if (unflushed < mostUnflushed) continue;
      await flush(file);
      unflushed = 0;
    }
    await flush(file);
  } finally {
    await file.close();
  }
}

async function flush(file: FileHandle): Promise<void> {
  await file.sync().catch((error) => {
    if (!isUnsupported(error)) throw error;
  });
}

/** Where the content really lies, also when that file doesn't exist yet. */
async function followLinks(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    if (errorCode(error) !== 'ENOENT' && !isUnsupported(error)) throw error;
    const next = await readlink(path).catch(() => null);
    return next === null ? path : followLinks(resolve(dirname(path), next));
  }
}

/**
 * Whether the drive doesn't know what it was asked for: some can't flush, and RAM disks of Windows
 * can't follow links. Anything else that it says is a failure.
 */
function isUnsupported(error: unknown): boolean {
  return ['EINVAL', 'EISDIR', 'ENOSYS', 'ENOTSUP'].includes(errorCode(error));
}

/** Renaming would replace a write-protected file, too; so its protection is respected here. */
async function modeOfWritable(path: string): Promise<number | undefined> {
  try {
    await access(path, constants.W_OK);
    return (await stat(path)).mode & 0o777;
  } catch (error) {
    // It may go at any moment, as a snapshot does that is cleared.
    if (errorCode(error) === 'ENOENT') return undefined;
    throw error;
  }
}

/**
 * Hands over a path beside the target, where a file or folder is made before it takes the target's
 * place. What stands there in the end is deleted, and so is what a crash has left of earlier ones.
 */
export async function withTemporary<Result>(
  target: string,
  make: (temporary: string) => Promise<Result>,
): Promise<Result> {
  await removeLeftBehind(target);
  const temporary = temporaryOf(target, process.pid);
  temporaries.add(temporary);
  try {
    return await make(temporary);
  } finally {
    await rm(temporary, { recursive: true, force: true }).catch(() => {});
    temporaries.delete(temporary);
  }
}

/** Where a process makes what is to take the target's place. */
export function temporaryOf(target: string, processId: number): string {
  return join(dirname(target), `${startOfTemporaries(target)}${processId}.tmp`);
}

/**
 * How the names of the target's temporaries begin. A long name would leave no room for the rest:
 * most disks allow 255 bytes, encrypted folders 143.
 */
function startOfTemporaries(target: string): string {
  const name = basename(target);
  const isLong = Buffer.byteLength(name) > 100;
  return `${isLong ? createHash('sha1').update(name).digest('hex') : name}.`;
}

/** Deletes what was made beside the target by processes that have ended since. */
async function removeLeftBehind(target: string): Promise<void> {
  const start = startOfTemporaries(target);
  for (const name of await readdir(dirname(target)).catch(() => [])) {
    if (!name.startsWith(start)) continue;
    const owner = /^(\d+)\.tmp$/.exec(name.slice(start.length))?.[1];
    if (owner && !isAlive(Number(owner))) {
      const left = join(dirname(target), name);
      await rm(left, { recursive: true, force: true }).catch(() => {});
    }
  }
}

function isAlive(processId: number): boolean {
  try {
    process.kill(processId, 0);
    return true;
  } catch (error) {
    return errorCode(error) !== 'ESRCH';
  }
}

/**
 * Tries for ten seconds: Windows refuses while a virus scanner or a backup looks at the file, or at
 * any file of the folder. `scripts/build.mjs`, which can import nothing from here, does the same.
 */
export async function insist(attempt: () => Promise<void>): Promise<void> {
  for (let left = 200; ; left--) {
    try {
      return await attempt();
    } catch (error) {
      if (left === 0 || !['EPERM', 'EACCES', 'EBUSY'].includes(errorCode(error))) throw error;
      await setTimeout(50);
    }
  }
}

/** Makes the new name outlast a power cut, where the system can do that. */
async function flushFolder(folder: string): Promise<void> {
  const opened = await open(folder).catch(() => null);
  await opened?.sync().catch(() => {});
  await opened?.close();
}
