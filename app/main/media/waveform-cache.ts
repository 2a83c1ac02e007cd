/*
 * Stores waveforms as JSON files under the user's data and gives them back while size and time of
 * change of the media file are the same. `read` and `write` both take that identity afresh from
 * the disk. A page passes the identity from its read back to `write`, which thereby notices a file
 * that changed during the analysis. Trouble with files comes back as a coded failure, while a
 * waveform that isn't stored is a successful reply without a hit.
 */
import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import type { Result } from '../../bridge/operations';
import type { AnyRecord } from '../../bridge/request';
import type { MediaInspection } from '../../bridge/requests/media';
import type { Clock } from '../../morvane-core/clock';
import { errorText } from '../../morvane-core/error-text';
import { errorCode } from '../files/error-code';
import { lookAtFile } from '../files/look-at';
import { replaceFile } from '../files/replace-file';

/** The version of the stored form. Files of another one count as missing. */
const VERSION = 4;

interface StoredWaveform {
  v: number;
  sourcePath: string;
  sourceSize: number;
  sourceMtimeMs: number;
  savedAt: number;
  analysis: AnyRecord;
}

type Identity = MediaInspection['sourceIdentity'];

/** Keeps the waveforms of media files, one file each, as long as the media file is unchanged. */
interface WaveformCache {
  /** Without the waveform itself when the file is still the one that is `known`. */
  read(
    filePath: string,
    known?: Identity,
  ): Promise<Result<{ hit: boolean; analysis?: AnyRecord; sourceIdentity: Identity }>>;
  /** Refuses what belongs to the file as it was before. */
  write(
    filePath: string,
    analysis: object | null,
    analysed: Identity,
  ): Promise<Result<{ path: string }>>;
  /** Answers how many files went. */
  clear(): Promise<number>;
}

export function createWaveformCache(userData: string, date: Clock['date']): WaveformCache {
  const morvaneWaveformCacheDir = path.join(userData, 'Cache', 'waveform-v4');
  // The hash gives a name of fixed length without separators, whatever the path contains. Two
  // spellings of one path get two entries.
  const morvaneWaveformCacheFile = (mediaPath: string) =>
    path.join(
      morvaneWaveformCacheDir,
      `${createHash('sha256').update(mediaPath).digest('hex')}.json`,
    );

  return {
    async read(filePath, known) {
      const sourcePath = filePath.trim();
      if (sourcePath === '') return { ok: false, code: 'CACHE_PATH_REQUIRED' };
      try {
        const sourceIdentity = await identify(sourcePath);
        // The page's own copy is still right, so the store isn't opened and no analysis is sent.
        // This is a hit even when nothing is stored.
        if (isSame(known, sourceIdentity)) return { ok: true, hit: true, sourceIdentity };
        const stored = await readIfThere(morvaneWaveformCacheFile(sourcePath));
        const entry: Partial<StoredWaveform> | null = stored === null ? null : JSON.parse(stored);
        const { sizeBytes, modifiedMs } = sourceIdentity;
        // A missing entry is null and fails at the version already. Size and time must both match:
        // a file of equal size with a later time is a miss.
        const isCurrent =
          entry?.v === VERSION &&
          entry.sourceSize === sizeBytes &&
          entry.sourceMtimeMs === modifiedMs;
        return isCurrent
          ? { ok: true, hit: true, analysis: entry.analysis, sourceIdentity }
          : { ok: true, hit: false, sourceIdentity };
      } catch (error) {
        return { ok: false, code: 'CACHE_READ_FAILED', error: errorText(error) };
      }
    },

    async write(filePath, analysis, analysed) {
      const sourcePath = filePath.trim();
      // Checked before the disk is touched, so an empty path or a missing analysis creates no
      // folder.
      if (sourcePath === '' || analysis === null) return { ok: false, code: 'CACHE_WRITE_INVALID' };
      try {
        // The identity is from before the analysis. If the file has changed since, the old
        // waveform would be stored as that of the new file.
        if (!isSame(analysed, await identify(sourcePath))) {
          return { ok: false, code: 'SOURCE_CHANGED', error: `${sourcePath} was written anew.` };
        }
        // The keys are tied to `StoredWaveform`, so a field added there must be written here too,
        // or this doesn't compile.
        const entry: Record<keyof StoredWaveform, unknown> = {
          v: VERSION,
          sourcePath,
          sourceSize: analysed.sizeBytes,
          sourceMtimeMs: analysed.modifiedMs,
          savedAt: date().getTime(),
          analysis,
        };
        // `recursive` creates missing parents and accepts a folder that already exists, so each
        // write can ask for it.
        await mkdir(morvaneWaveformCacheDir, { recursive: true });
        const file = morvaneWaveformCacheFile(sourcePath);
        await replaceFile(file, JSON.stringify(entry));
        return { ok: true, path: file };
      } catch (error) {
        return { ok: false, code: 'CACHE_WRITE_FAILED', error: errorText(error) };
      }
    },

    async clear() {
      // A folder that can't be read, for instance before the first write, counts as empty, and the
      // answer is 0.
      const names = await readdir(morvaneWaveformCacheDir).catch(() => []);
      const removals = names
        .filter((name) => name.endsWith('.json'))
        .map((name) => rm(path.join(morvaneWaveformCacheDir, name)));
      // One file that can't be removed doesn't hold up the others; it is just left out of the
      // count.
      const removed = await Promise.allSettled(removals);
      return removed.filter(({ status }) => status === 'fulfilled').length;
    },
  };
}

async function identify(file: string): Promise<Identity> {
  const look = await lookAtFile(file);
  // Thrown so that the `catch` in `read` or `write` gives it the code of that operation.
  if ('error' in look) throw new Error(look.error);
  return { sizeBytes: look.size, modifiedMs: look.modifiedMs };
}

/** `known` comes from a page, which may have sent anything. */
function isSame(known: Identity | undefined, now: Identity): boolean {
  return known?.sizeBytes === now.sizeBytes && known.modifiedMs === now.modifiedMs;
}

async function readIfThere(file: string): Promise<string | null> {
  try {
    return await readFile(file, 'utf8');
  } catch (error) {
    // Only a missing file is a miss. Other errors, such as denied access, go on to `read` and
    // become `CACHE_READ_FAILED`.
    if (errorCode(error) === 'ENOENT') return null;
    throw error;
  }
}
