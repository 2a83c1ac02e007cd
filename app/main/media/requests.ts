/*
 * Builds the media side of the main process from one engine and wires it to page requests.
 * Preparation, inspection, waveform analysis and the waveform cache are made once and shared by
 * all pages. Their answers leave through `handlers`, while analysis progress goes to the asking
 * page through `push`. The analysis doesn't store its result: a page reads and writes the cache by
 * requests of its own. When a page goes, `pageGone` must be called, so that its preparations and
 * analyses end with it.
 */
import path from 'node:path';
import { joinHandlers } from '../../bridge/handlers';
import type { Events, Handlers, PageLoad } from '../../bridge/operations';
import type { Handle, SeenFile } from '../../bridge/requests/media';
import type { Clock } from '../../morvane-core/clock';
import { errorText } from '../../morvane-core/error-text';
import { createMediaEngine } from '../../morvane-native/media';
import { lookAtFile, type Seen } from '../files/look-at';
import { lookAtMany } from '../files/look-at-many';
import { createInspection } from './inspection';
import { mayBeMedia } from './may-be-media';
import { findMediaProgram } from './media-programs';
import { createPreparationRequests } from './preparation-requests';
import { createWaveformAnalysis } from './waveform-analysis';
import { createWaveformCache } from './waveform-cache';

interface MediaNeeds {
  appFolder: string;
  userData: string;
  clock: Clock;
  /** Whether the operator lets inspected files be remembered. */
  usesProbeCache(): Promise<boolean>;
  push<E extends keyof Events>(page: PageLoad, event: E, payload: Events[E]): void;
}

/** What the main process does with media files, for pages and for the sound devices. */
export function createMedia({ appFolder, userData, clock, usesProbeCache, push }: MediaNeeds) {
  const engine = createMediaEngine(
    path.join(appFolder, 'morvane-native/media/native/build/Release'),
    findMediaProgram('ffmpeg', appFolder),
    lookAtFile,
  );
  const preparation = createPreparationRequests(engine.preparations);
  const inspection = createInspection({
    clock,
    ffprobe: findMediaProgram('ffprobe', appFolder),
    usesProbeCache,
  });
  const waveforms = createWaveformAnalysis({
    clock,
    analyse: engine.analyse,
    tellProgress: (page, progress) =>
      push(page, 'morvane-media:native-waveform-progress', progress),
  });
  // The cache gets the function and not a date, so that each write is stamped with its own time.
  const waveformCache = createWaveformCache(userData, clock.date);

  return {
    handlers: joinHandlers(preparation.handlers, {
      // A rejected inspection becomes an ordinary failed reply here, so the page has one form of
      // answer to handle.
      inspectMedia: (_from, filePath, isForGo) =>
        inspection
          .inspectMediaWithFfprobe(filePath, isForGo)
          .catch((error) => ({ ok: false, code: 'INSPECTION_ERROR', error: errorText(error) })),
      lookAtFiles: async (_from, files) => ({
        ok: true,
        seen: (await lookAtMany(files)).map(asMedia),
      }),
      analyzeNativeWaveform: waveforms.analyzeNativeWaveform,
      readWaveformCache: (_from, filePath, known) => waveformCache.read(filePath, known),
      writeWaveformCache: (_from, filePath, analysis, identity) =>
        waveformCache.write(filePath, analysis, identity),
      // The two counts stay apart: `removed` is what the inspection forgot, `waveformFilesRemoved`
      // is the number of files deleted from disk.
      async clearPerformanceCache() {
        const removed = inspection.clear();
        return { ok: true, removed, waveformFilesRemoved: await waveformCache.clear() };
      },
    } satisfies Partial<Handlers>),
    pageGone(page: PageLoad): void {
      preparation.pageGone(page);
      waveforms.pageGone(page);
    },
    leasedPcm: (lease: Handle) => engine.preparations.leased(lease),
    // The inner call is the imported function, which judges the result of the inspection; a
    // property's name isn't in scope inside its own value.
    mayBeMedia: async (file: string) => mayBeMedia(await inspection.inspectMediaWithFfprobe(file)),
  };
}

/** A folder in the place of a film is no film. */
function asMedia(seen: Seen): SeenFile {
  // Answers that aren't objects pass through unchanged, so only something that was really seen is
  // checked for being a file.
  if (typeof seen !== 'object') return seen;
  return seen.isFile ? { sizeBytes: seen.size, modifiedMs: seen.modifiedMs } : 'missing';
}
