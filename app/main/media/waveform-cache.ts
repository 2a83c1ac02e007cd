import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import type { Result } from '../../bridge/operations';
import type { AnyRecord } from '../../bridge/request';
import type { Clock } from '../../morvane-core/clock';
import { errorText } from '../../morvane-core/error-text';
import { errorCode } from '../files/error-code';
import { replaceFile } from '../files/replace-file';

/** Of the stored form; files of another one count as missing. */
const VERSION = 4;

interface StoredWaveform {
  v: number;
  sourcePath: string;
  sourceSize: number;
  sourceMtimeMs: number;
  savedAt: number;
  analysis: AnyRecord;
}

/** Keeps the waveforms of media files, one file each, as long as the media file is unchanged. */
export interface WaveformCache {
  read(filePath: string): Promise<Result<{ hit: boolean; analysis?: AnyRecord }>>;
  write(filePath: string, analysis: object | null): Promise<Result<{ path: string }>>;
  /** Answers how many files went. */
  clear(): Promise<number>;
}

export function createWaveformCache(userData: string, date: Clock['date']): WaveformCache {
  const morvaneWaveformCacheDir = path.join(userData, 'Cache', 'waveform-v4');
  const morvaneWaveformCacheFile = (mediaPath: string) =>
    path.join(
      morvaneWaveformCacheDir,
      `${createHash('sha256').update(mediaPath).digest('hex')}.json`,
    );

  return {
    async read(filePath) {
      const sourcePath = filePath.trim();
      if (sourcePath === '') return { ok: false, code: 'CACHE_PATH_REQUIRED' };
      try {
        const { size, mtimeMs } = await stat(sourcePath);
        const stored = await readIfThere(morvaneWaveformCacheFile(sourcePath));
        const entry: Partial<StoredWaveform> | null = stored === null ? null : JSON.parse(stored);
        const isCurrent =
          entry?.v === VERSION && entry.sourceSize === size && entry.sourceMtimeMs === mtimeMs;
        return isCurrent
          ? { ok: true, hit: true, analysis: entry.analysis }
          : { ok: true, hit: false };
      } catch (error) {
        return { ok: false, code: 'CACHE_READ_FAILED', error: errorText(error) };
      }
    },

    async write(filePath, analysis) {
      const sourcePath = filePath.trim();
      if (sourcePath === '' || analysis === null) return { ok: false, code: 'CACHE_WRITE_INVALID' };
      try {
        const { size, mtimeMs } = await stat(sourcePath);
        const entry: Record<keyof StoredWaveform, unknown> = {
          v: VERSION,
          sourcePath,
          sourceSize: size,
          sourceMtimeMs: mtimeMs,
          savedAt: date().getTime(),
          analysis,
        };
        await mkdir(morvaneWaveformCacheDir, { recursive: true });
        const file = morvaneWaveformCacheFile(sourcePath);
        await replaceFile(file, JSON.stringify(entry));
        return { ok: true, path: file };
      } catch (error) {
        return { ok: false, code: 'CACHE_WRITE_FAILED', error: errorText(error) };
      }
    },

    async clear() {
      const names = await readdir(morvaneWaveformCacheDir).catch(() => []);
      const removals = names
        .filter((name) => name.endsWith('.json'))
        .map((name) => rm(path.join(morvaneWaveformCacheDir, name)));
      const removed = await Promise.allSettled(removals);
      return removed.filter(({ status }) => status === 'fulfilled').length;
    },
  };
}

async function readIfThere(file: string): Promise<string | null> {
  try {
    return await readFile(file, 'utf8');
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null;
    throw error;
  }
}
