/*
 * Gets the waveforms of audio files, from the disk where possible and otherwise by an analysis
 * through the bridge. A request answers at once with what is ready, or null, and queues the file
 * if needed; the queue hands jobs to find, which ends in finish or fail. Both record the outcome
 * in the entry of the file's key and tell the listeners of onScan, who then ask again. Cues with
 * the same file share one key and so one entry and one job.
 */
import { errorText } from '../../../morvane-core/error-text';
import { createSignal } from '../../../morvane-core/signal';
import type { Needs } from '../../services';
import { type Cue, getCueFilePath } from '../../show-model';
import type { Analyses, Identity, WaveformScan } from '..';
import { resolveCueEmbeddedAudioState } from '../embedded-audio';
import { createFileLines } from '../file-lines';
import type { PerformanceCacheManager } from '../performance-cache';
import {
  type AudioAnalysis,
  getAudioAnalysisKey,
  isSameFile,
  readStoredAnalysis,
  toStoredAnalysis,
} from './analysis';

interface Entry {
  scan: WaveformScan;
  /** The file that the scan is of, and the one that the cue knew when it was asked for. */
  identity: Identity;
  asked: Identity;
  /** The waveform itself, when the operator wants none kept in the cache: a view still shows it. */
  uncached?: AudioAnalysis;
  /**
   * The counted length stays here even when the cache no longer holds the waveform.
   */
  seconds?: number;
}

/**
 * The path may be empty, for a cue without a local file; find then fails with a message that says
 * so.
 */
interface Job {
  key: string;
  path: string;
}

/**
 * How many files are worked on at once, counting those that are only looked up on the disk: GO
 * needs the same connection to the main process.
 */
const AUDIO_ANALYSIS_MAX_WORKERS = 2;
const PAUSE_MS = 15;
const SCAN_AFTER_MS = 350;
const SHOW_FIRST_MS = 100;
const LOCAL_FILE_REQUIRED =
  'NATIVE_MEDIA_LOCAL_FILE_REQUIRED: Native waveform analysis requires the cue local file path.';

export function createAnalyses(
  services: Needs<'bridge' | 'clock' | 'settings' | 'show' | 'playback' | 'cueList' | 'log'>,
  cache: PerformanceCacheManager,
  /** Called when the length of a file's sound has been counted. */
  onLength: (key: string, seconds: number, file: Identity) => void,
): Analyses {
  const { bridge, clock } = services;
  const entries = new Map<string, Entry>();
  const scanned = createSignal<[key: string, ready: AudioAnalysis | null]>();
  const made = createFileLines(services, 'Waveform cache ready');
  const failed = createFileLines(services, 'Native waveform failed');
  const waiting: Job[] = [];
  // The request id leads from a progress report back to its key. Reports for jobs that have ended
  // find none and are dropped.
  const running = new Map<string, { requestId: string }>();
  let requests = 0;
  let endScanTimer = () => {};
  let endPause = () => {};

  const followProgress = once(() =>
    bridge.onNativeWaveformProgress(({ requestId, progress }) => {
      const [key] = [...running].find(([, job]) => job.requestId === requestId) ?? [];
      const percent = Math.round(Math.min(1, Math.max(0, progress)) * 100);
      if (key !== undefined) tell(key, { state: 'scanning', progress: percent });
    }),
  );

  // Emits only when the scan differs or a waveform has come. Listeners ask again on each event, so
  // repeating an unchanged state would go round without end. Progress of 0.421 and 0.424 both
  // round to 42 and make one event.
  function tell(key: string, scan: WaveformScan, ready: AudioAnalysis | null = null): void {
    const before = entries.get(key);
    const isSame = JSON.stringify(before?.scan) === JSON.stringify(scan);
    entries.set(key, { identity: null, asked: null, ...before, scan });
    if (!isSame || ready) scanned.emit(key, ready);
  }

  const readyOf = (key: string) =>
    cache.get<AudioAnalysis>('audioAnalysis', key) ?? entries.get(key)?.uncached ?? null;

  // Adds facts to an entry without telling anyone. Later spreads win: defaults, then what is
  // known, then the new fact.
  function note(key: string, fact: Partial<Entry>): void {
    const scan = { state: 'queued' } as const;
    entries.set(key, { identity: null, asked: null, scan, ...entries.get(key), ...fact });
  }

  // Keeps at most one job per key. A running job is left alone, and a waiting one moves only when
  // it is shown: with c, d, e waiting, a shown d gives d, c, e.
  function enqueue(job: Job, isShown: boolean): void {
    const at = waiting.findIndex(({ key }) => key === job.key);
    if (running.has(job.key) || (at >= 0 && !isShown)) return;
    if (at >= 0) waiting.splice(at, 1);
    if (isShown) waiting.unshift(job);
    else waiting.push(job);
    processAudioAnalysisQueue();
  }

  /** The show goes first: while a cue is being readied, nothing new is begun. */
  function processAudioAnalysisQueue(): void {
    // Drops an earlier retry, so that no more than one is pending. Jobs that already run go on.
    endPause();
    if (services.playback.activeCues().some(({ phase }) => phase === 'starting')) {
      endPause = clock.after(SHOW_FIRST_MS, processAudioAnalysisQueue);
      return;
    }
    while (running.size < AUDIO_ANALYSIS_MAX_WORKERS) {
      const job = waiting.shift();
      if (!job) return;
      requests += 1;
      // Must be set before find is called, as it takes up the place and holds the id that the
      // analysis is requested with.
      running.set(job.key, { requestId: `waveform-${clock.date().getTime()}-${requests}` });
      find(job)
        .catch((error) => fail(job, errorText(error)))
        .finally(() => {
          running.delete(job.key);
          // The log lines wait until nothing is queued or running, so that a whole batch is
          // reported together.
          if (waiting.length + running.size === 0) {
            made.write();
            failed.write();
          }
          clock.after(PAUSE_MS, processAudioAnalysisQueue);
        });
    }
  }

  /**
   * Finds a waveform on the disk, or has it worked out. Begins again when the file is written over
   * meanwhile.
   */
  async function find(job: Job): Promise<void> {
    const { key, path } = job;
    if (!path) throw new Error(LOCAL_FILE_REQUIRED);
    for (;;) {
      // The identity is sent along only while the waveform is at hand, since a hit may then come
      // back without an analysis and what is held stays in use.
      const known = readyOf(key) ? entries.get(key)?.identity : null;
      const stored = await bridge.readWaveformCache(path, known ?? undefined);
      const identity = stored.ok ? stored.sourceIdentity : null;
      if (stored.ok && stored.hit) {
        if (!stored.analysis) return;
        const analysis = readStoredAnalysis(stored.analysis);
        // A stored analysis that can't be read falls through and is worked out anew.
        if (analysis) return finish(key, analysis, identity);
      }
      // Noted before the analysis, so that hasChanged compares with the file that is now being
      // read.
      note(key, { identity });
      const found = await generateAudioAnalysisCache(job);
      const written = identity && (await bridge.writeWaveformCache(path, found, identity));
      // Only a changed file starts another round. After any other refusal to write, the waveform
      // is still used, just not kept on the disk.
      if (written && !written.ok && written.code === 'SOURCE_CHANGED') continue;
      const analysis = readStoredAnalysis(found);
      if (!analysis) throw new Error('NATIVE_WAVEFORM_INVALID_RESULT: The waveform is empty.');
      finish(key, analysis, identity);
      // Counts only waveforms that were worked out, not those found on the disk.
      made.add(path);
      return;
    }
  }

  async function generateAudioAnalysisCache({ key, path }: Job) {
    followProgress();
    tell(key, { state: 'scanning', progress: 0 });
    const reply = await bridge.analyzeNativeWaveform(path, running.get(key)?.requestId);
    if (reply.ok) return toStoredAnalysis(reply);
    const code = 'code' in reply ? reply.code : 'NATIVE_WAVEFORM_ANALYSIS_FAILED';
    throw new Error(`${code}: ${reply.error || 'Native waveform analysis failed.'}`);
  }

  function finish(key: string, analysis: AudioAnalysis, identity: Identity): void {
    // Four bytes for each peak: levels of 256, 1024, 4096 and 16384 peaks make 21760 peaks, or
    // 87040 bytes.
    const sizeBytes = analysis.levels.reduce((sum, { byteLength }) => sum + byteLength, 0);
    cache.set('audioAnalysis', key, analysis, { sizeBytes });
    const uncached = cache.categoryEnabled('audioAnalysis') ? undefined : analysis;
    // Comes before tell, because a listener that asks again during the event must already find the
    // waveform.
    note(key, { identity, seconds: analysis.duration, uncached });
    tell(key, { state: 'ready' }, analysis);
    onLength(key, analysis.duration, identity);
  }

  function fail({ key, path }: Job, error: string): void {
    // Read before tell overwrites the state. A file that was still marked as failed gets no second
    // line in the log.
    const isNews = entries.get(key)?.scan.state !== 'failed';
    const scan = { state: 'failed', error } as const;
    tell(key, scan);
    if (isNews) failed.add(path || key, error);
    if (foundNoSound(scan)) services.cueList.checkAgain();
  }

  // Null for a cue that is not audio or has no key. A finished or failed file is not queued again
  // unless it has changed, but a shown one is, even when its waveform is ready, so that the disk
  // is consulted anew.
  function requestAudioAnalysis(cue: Cue, { isShown = false } = {}): AudioAnalysis | null {
    const key = getAudioAnalysisKey(cue);
    if (!key || cue.type !== 'Audio') return null;
    const entry = entries.get(key);
    const ready = readyOf(key);
    const isDone = ready !== null || entry?.scan.state === 'failed';
    if (!isShown && isDone && entry && !hasChanged(cue, entry)) return ready;
    // A waveform that is ready keeps its state while it is checked, so views don't fall back to a
    // waiting message.
    if (!ready && !running.has(key)) tell(key, { state: 'queued' });
    note(key, { asked: cue.mvmedia?.sourceIdentity ?? null });
    enqueue({ key, path: getCueFilePath(cue) }, isShown);
    return ready;
  }

  return {
    requestAudioAnalysis,
    getAudioAnalysisKey,
    getScan: (cue) => entries.get(getAudioAnalysisKey(cue))?.scan ?? null,
    isMute(cue) {
      if (cue.type !== 'Audio') return false;
      const scan = entries.get(getAudioAnalysisKey(cue))?.scan;
      return foundNoSound(scan) || resolveCueEmbeddedAudioState(cue) === false;
    },
    // Null when nothing was counted, when the count is 0, or when it belongs to another state of
    // the file.
    getCountedSeconds(cue, identity) {
      const entry = entries.get(getAudioAnalysisKey(cue));
      return entry?.seconds && isSameFile(entry.identity, identity) ? entry.seconds : null;
    },
    onScan: scanned.on,

    scheduleProjectWaveformBackgroundScan() {
      // Each call puts the scan off again, so a burst of calls ends in one scan, 350 ms after the
      // last. The setting is read only then.
      endScanTimer();
      endScanTimer = clock.after(SCAN_AFTER_MS, () => {
        if (!services.settings.document.performance.cache.waveformCache) return;
        for (const cue of services.show.visible.cues) {
          if (cue.file?.trim()) requestAudioAnalysis(cue);
        }
      });
    },
  };
}

/** Whether the scan has gone through the whole file in vain. */
function foundNoSound(scan: WaveformScan | undefined): boolean {
  // Relies on the error text beginning with the code, as generateAudioAnalysisCache puts it
  // together.
  return scan?.state === 'failed' && scan.error.startsWith('NATIVE_WAVEFORM_INVALID_METADATA');
}

function once(work: () => void): () => void {
  let isDone = false;
  return () => {
    if (isDone) return;
    isDone = true;
    work();
  };
}

/**
 * Whether the cue's file was written over since the scan, as far as the cue's last inspection
 * tells.
 */
function hasChanged({ mvmedia }: Cue, { identity, asked }: Entry): boolean {
  const seen = mvmedia?.sourceIdentity;
  // The comparison with asked stops a loop: where inspection and scan disagree for good, the cue
  // would otherwise be queued again at every request.
  return !!seen && !isSameFile(seen, identity) && !isSameFile(seen, asked);
}
