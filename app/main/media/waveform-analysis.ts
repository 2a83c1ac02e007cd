/*
 * Turns a local media file into four lists of amplitudes, from coarse to fine.
 * `analyzeNativeWaveform` refuses what is no local path, then starts the engine's analysis, holds
 * it for the page and waits for its end or the time limit. Progress is told to the page on the
 * way. A completed waveform goes through `describe` and `toLevels`, which scale it by its loudest
 * sample, and failures come back as replies and not as rejections.
 */
import type { PageLoad } from '../../bridge/operations';
import type { MediaFailure, WaveformAnalysis, WaveformProgress } from '../../bridge/requests/media';
import type { Clock } from '../../morvane-core/clock';
import { errorText } from '../../morvane-core/error-text';
import { within } from '../../morvane-core/within';
import {
  type MediaEngine,
  peaksOfParts,
  type RunningAnalysis,
  type Waveform,
} from '../../morvane-native/media';
import { createPageHoldings } from '../page-holdings';

/**
 * `toLevels` takes the lists apart by position, so the order here must match its names and the
 * keys of `levels`.
 */
const MORVANE_NATIVE_WAVEFORM_LEVELS = [256, 1024, 4096, 16384];
const TIME_LIMIT_MS = 10 * 60 * 1000;
/** What a silent file counts as, so that its amplitudes can be divided by it. */
const LOWEST_MAXIMUM = 0.0001;

interface WaveformNeeds {
  clock: Clock;
  analyse: MediaEngine['analyse'];
  tellProgress(page: PageLoad, progress: WaveformProgress): void;
}

/** Draws up the waveforms of media files. One that a page waits for ends with the page. */
export function createWaveformAnalysis({ clock, analyse, tellProgress }: WaveformNeeds) {
  const running = createPageHoldings<RunningAnalysis>((analysis) => analysis.stop());

  async function waitForWaveform(
    page: PageLoad,
    file: string,
    tell: (state: string, progress: number) => void,
  ): Promise<({ ok: true } & WaveformAnalysis) | MediaFailure> {
    const analysis = analyse(file, (progress) => tell('running', progress));
    // This happens before the first wait, so a page that goes right after asking still ends its
    // analysis.
    running.take(page, analysis);
    tell('running', 0);
    const end = await within(clock, TIME_LIMIT_MS, analysis.ended);
    // Forgotten whatever the outcome, so that the end of the page doesn't stop an analysis that is
    // already over.
    running.forget(analysis);
    if (!end) {
      // The time limit ends the waiting and not the work, so the analysis has to be stopped here.
      // No last state is told in this case.
      analysis.stop();
      return failure('NATIVE_WAVEFORM_TIMEOUT', 'Native waveform analysis timed out.');
    }
    tell(end.state, end.state === 'completed' ? 1 : 0);
    switch (end.state) {
      case 'completed':
        // The state `completed` has been told by now, yet the reply is a failure: without frames
        // there is nothing to draw.
        if (end.waveform.frames === 0) {
          return failure('NATIVE_WAVEFORM_INVALID_METADATA', `${file} holds no sound.`);
        }
        return { ok: true, ...describe(end.waveform) };
      case 'failed':
        return failure(
          'NATIVE_WAVEFORM_ANALYSIS_FAILED',
          end.error || 'Native waveform job failed.',
        );
      case 'cancelled':
        return failure('NATIVE_WAVEFORM_CANCELLED', 'Native waveform job cancelled.');
    }
  }

  return {
    pageGone: running.end,

    async analyzeNativeWaveform(
      page: PageLoad,
      filePath: string,
      requestId: string,
    ): Promise<({ ok: true } & WaveformAnalysis) | MediaFailure> {
      const file = filePath.trim();
      if (file === '' || /^(blob|https?|file):/i.test(file)) {
        return failure(
          'NATIVE_MEDIA_LOCAL_FILE_REQUIRED',
          'Native waveform analysis requires a local media file path.',
        );
      }
      try {
        // Without `await`, a rejection would pass by this `catch` and reach the caller.
        return await waitForWaveform(page, file, (state, progress) =>
          tellProgress(page, { requestId, filePath: file, state, progress }),
        );
      } catch (error) {
        return failure('MEDIA_NATIVE_EXCEPTION', errorText(error));
      }
    },
  };
}

const failure = (code: string, error: string): MediaFailure => ({
  ok: false,
  code,
  error,
  detail: '',
});

function describe(waveform: Waveform): WaveformAnalysis {
  const { frames, sampleRate, channels, framesPerBlock } = waveform;
  return {
    source: 'native-media-r5',
    version: 3,
    duration: frames / sampleRate,
    sampleRate,
    channels,
    frameCount: frames,
    ...toLevels(MORVANE_NATIVE_WAVEFORM_LEVELS.map((count) => peaksOfParts(waveform, count))),
    nativeWaveformLevelCount: 1,
    nativeWaveformBaseFramesPerPeak: framesPerBlock,
  };
}

/** Pairs of lowest and highest samples as amplitudes, all measured by the loudest one. */
function toLevels(peaks: readonly Float32Array[]): Pick<WaveformAnalysis, 'maxPeak' | 'levels'> {
  const amplitudes = peaks.map((pairs) =>
    Array.from({ length: pairs.length / 2 }, (_, i) => {
      // The pair -0.8 and 0.3 gives 0.8: the sign is lost and the larger swing counts.
      const amplitude = Math.max(Math.abs(pairs[2 * i] ?? 0), Math.abs(pairs[2 * i + 1] ?? 0));
      // One NaN or infinite sample would otherwise spoil `maxPeak`, and with it the amplitudes of
      // all levels.
      return Number.isFinite(amplitude) ? amplitude : 0;
    }),
  );
  // The maximum is taken over all levels together, so they share one scale. Starting from
  // `LOWEST_MAXIMUM` keeps the division below from being 0 / 0.
  const maxPeak = amplitudes.flat().reduce((a, b) => Math.max(a, b), LOWEST_MAXIMUM);
  // Rounded to four decimals: 0.1 with a `maxPeak` of 0.3 becomes 0.3333.
  const [of256 = [], of1024 = [], of4096 = [], of16384 = []] = amplitudes.map((level) =>
    level.map((amplitude) => Math.round((amplitude / maxPeak) * 10_000) / 10_000),
  );
  return { maxPeak, levels: { 256: of256, 1024: of1024, 4096: of4096, 16384: of16384 } };
}
