import type { PageLoad } from '../../bridge/operations';
import type {
  Handle,
  MediaFailure,
  WaveformAnalysis,
  WaveformProgress,
} from '../../bridge/requests/media';
import type { Clock } from '../../morvane-core/clock';
import {
  type NativeMedia,
  NativeMediaError,
  unwrapNativeMediaResult,
  type WaveformJob,
} from '../../morvane-native/media';
import { createPageHoldings } from '../page-holdings';

const MORVANE_NATIVE_WAVEFORM_LEVELS = [256, 1024, 4096, 16384];
const TIME_LIMIT_MS = 10 * 60 * 1000;
const POLL_MS = 4;
/** What a silent file counts as, so that its amplitudes can be divided by it. */
const LOWEST_MAXIMUM = 0.0001;

interface WaveformNeeds {
  clock: Clock;
  media: NativeMedia;
  tellProgress(page: PageLoad, progress: WaveformProgress): void;
}

/** Draws up the waveforms of media files. One that a page waits for ends with the page. */
export function createWaveformAnalysis({ clock, media, tellProgress }: WaveformNeeds) {
  const jobs = createPageHoldings<Handle>(media.cancelJob);

  async function waitForNativeMediaJob(
    job: Handle,
    onProgress: (status: WaveformJob) => void,
  ): Promise<WaveformJob> {
    const latest = clock.now() + TIME_LIMIT_MS;
    for (;;) {
      const status = unwrapNativeMediaResult(media.getJobStatus(job));
      const { state, message } = status;
      onProgress(status);
      if (state === 'completed') return status;
      if (state !== 'running') {
        throw new NativeMediaError(
          state === 'cancelled' ? 'NATIVE_WAVEFORM_CANCELLED' : 'NATIVE_WAVEFORM_ANALYSIS_FAILED',
          message || `Native waveform job ${state}.`,
        );
      }
      if (clock.now() >= latest) {
        throw new NativeMediaError(
          'NATIVE_WAVEFORM_TIMEOUT',
          'Native waveform analysis timed out.',
        );
      }
      await new Promise<void>((resolve) => clock.after(POLL_MS, resolve));
    }
  }

  async function analyse(
    page: PageLoad,
    filePath: string,
    requestId: string,
  ): Promise<WaveformAnalysis> {
    const { mediaHandle } = unwrapNativeMediaResult(media.openMedia(filePath));
    const { jobId } = unwrapNativeMediaResult(media.startWaveformAnalysis(mediaHandle));
    jobs.take(page, jobId);
    let toldPercent = -1;
    try {
      const job = await waitForNativeMediaJob(jobId, ({ state, progress }) => {
        // A message at each look would reach the page between the requests of a GO.
        const percent = Math.floor(100 * progress);
        if (state === 'running' && percent === toldPercent) return;
        toldPercent = percent;
        tellProgress(page, { requestId, filePath, state, progress });
      });
      const info = unwrapNativeMediaResult(media.getMediaInfo(mediaHandle));
      const peaks = MORVANE_NATIVE_WAVEFORM_LEVELS.map(
        (count) =>
          unwrapNativeMediaResult(media.getWaveformRange(jobId, 0, info.frameCount, count)).peaks,
      );
      return {
        source: 'native-media-r5',
        version: 3,
        duration: info.durationSeconds,
        sampleRate: info.sampleRate,
        channels: info.channels,
        frameCount: info.frameCount,
        ...toLevels(peaks),
        nativeWaveformLevelCount: job.waveformLevelCount,
        nativeWaveformBaseFramesPerPeak: job.waveformBaseFramesPerPeak,
      };
    } finally {
      jobs.forget(jobId);
      media.releaseJob(jobId);
      media.releaseMedia(mediaHandle);
    }
  }

  return {
    pageGone: jobs.end,

    async analyzeNativeWaveform(
      page: PageLoad,
      filePath: string,
      requestId: string,
    ): Promise<({ ok: true } & WaveformAnalysis) | MediaFailure> {
      if (!media.isAvailable()) {
        return nativeMediaFailure(
          'NATIVE_MEDIA_ADDON_UNAVAILABLE',
          'Tavolen Native Media Engine is unavailable.',
          media.getLoadError() ?? '',
        );
      }
      const file = filePath.trim();
      if (file === '' || /^(blob|https?|file):/i.test(file)) {
        return nativeMediaFailure(
          'NATIVE_MEDIA_LOCAL_FILE_REQUIRED',
          'Native waveform analysis requires a local media file path.',
        );
      }
      try {
        return { ok: true, ...(await analyse(page, file, requestId)) };
      } catch (error) {
        if (!(error instanceof NativeMediaError)) throw error;
        return nativeMediaFailure(error.code, error.message);
      }
    },
  };
}

const nativeMediaFailure = (code: string, error: string, detail = ''): MediaFailure => ({
  ok: false,
  code,
  error,
  detail,
});

/** Pairs of lowest and highest samples as amplitudes, all measured by the loudest one. */
function toLevels(peaks: readonly Float32Array[]): Pick<WaveformAnalysis, 'maxPeak' | 'levels'> {
  const amplitudes = peaks.map((pairs) =>
    Array.from({ length: pairs.length / 2 }, (_, i) => {
      const amplitude = Math.max(Math.abs(pairs[2 * i] ?? 0), Math.abs(pairs[2 * i + 1] ?? 0));
      return Number.isFinite(amplitude) ? amplitude : 0;
    }),
  );
  const maxPeak = amplitudes.flat().reduce((a, b) => Math.max(a, b), LOWEST_MAXIMUM);
  const [of256 = [], of1024 = [], of4096 = [], of16384 = []] = amplitudes.map((level) =>
    level.map((amplitude) => Math.round((amplitude / maxPeak) * 10_000) / 10_000),
  );
  return { maxPeak, levels: { 256: of256, 1024: of1024, 4096: of4096, 16384: of16384 } };
}
