import path from 'node:path';
import type { MediaFailure, MediaInspection } from '../../bridge/requests/media';
import type { Clock } from '../../morvane-core/clock';
import { createQueue } from '../../morvane-core/queue';
import { lookAtFile } from '../files/look-at';
import { runFfprobe } from './ffprobe';
import { normalizeFfprobeResult } from './ffprobe-report';

const MORVANE_MEDIA_PROBE_CACHE_LIMIT = 500;
/** More programs side by side only make each other time out. */
const AT_ONCE = 8;

interface InspectionNeeds {
  clock: Clock;
  ffprobe: string;
  /** Whether inspected files are remembered. */
  usesProbeCache(): Promise<boolean>;
}

export interface Inspection {
  /**
   * What the file holds. Asked again for an unchanged file, it answers from memory. What GO waits for
   * doesn't stand behind the files of an import.
   */
  inspectMediaWithFfprobe(
    filePath: string,
    isForGo?: boolean,
  ): Promise<({ ok: true } & MediaInspection) | MediaFailure>;
  /** Forgets what is remembered, and answers how many files that were. */
  clear(): number;
}

export function createInspection({ clock, ffprobe, usesProbeCache }: InspectionNeeds): Inspection {
  /** What files hold. The one that was asked for last stands last. */
  const known = new Map<string, MediaInspection>();
  const queue = createQueue(AT_ONCE);
  const queueForGo = createQueue(AT_ONCE);

  function remember(key: string, inspection: MediaInspection): void {
    known.delete(key);
    known.set(key, inspection);
    const [oldest = ''] = known.keys();
    if (known.size > MORVANE_MEDIA_PROBE_CACHE_LIMIT) known.delete(oldest);
  }

  return {
    async inspectMediaWithFfprobe(filePath, isForGo = false) {
      const sourcePath = filePath.trim();
      if (sourcePath === '') return refusal('EMPTY_PATH', 'Media path is empty');
      if (/^(https?|data|blob):/i.test(sourcePath)) {
        return refusal('NON_LOCAL_SOURCE', 'Only local media files can be inspected');
      }
      // An absolute path can't be taken for an option.
      const file = path.resolve(sourcePath);
      const facts = await lookAtFile(file);
      if ('error' in facts) {
        return refusal('FILE_NOT_FOUND', 'Media file was not found', facts.error);
      }
      if (!facts.isFile) return refusal('NOT_A_FILE', 'Media source is not a file');

      const remembers = await usesProbeCache();
      const key = `${sourcePath}|${facts.size}|${facts.modifiedMs}`;
      const recall = () => {
        const before = remembers && known.get(key);
        if (!before) return null;
        remember(key, before);
        return { ok: true, ...before, cacheHit: true } as const;
      };
      const inspect = async () => {
        const probed = await runFfprobe(ffprobe, file, clock, isForGo);
        if (!probed.ok) return probed;
        const inspection = normalizeFfprobeResult(probed.report, sourcePath, facts);
        if (remembers) remember(key, inspection);
        return { ok: true, ...inspection } as const;
      };
      const takeTurn = isForGo ? queueForGo : queue;
      // By then the file may have been inspected for somebody else.
      return recall() ?? takeTurn(async () => recall() ?? inspect());
    },

    clear() {
      const { size } = known;
      known.clear();
      return size;
    },
  };
}

const refusal = (code: string, error: string, detail?: string): MediaFailure => ({
  ok: false,
  error,
  code,
  ...(detail !== undefined && { detail }),
});
