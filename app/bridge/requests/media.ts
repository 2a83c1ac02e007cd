import { number, text } from '../arguments';
import { type AnyRecord, type Result, request } from '../request';

export interface MediaInspection {
  sourcePath: string;
  sourceIdentity: { sizeBytes: number; modifiedMs: number };
  /** 0 when the file doesn't say. */
  durationSeconds: number;
  /** From 0 to 100: how sure it is that the file has the format of this name. */
  certainty: number;
  container: {
    formatName: string;
    formatLongName: string;
    /** Where the file's times begin: mostly at 0, but what was cut off another file may keep its times. */
    beginSeconds: number;
    sizeBytes: number;
    bitrate: number;
  };
  video: { present: false } | VideoStream;
  audio: { present: false } | AudioStream;
  cacheHit?: true;
}

/** What another file would differ by, or why there is nothing to compare: its drive may not answer. */
export type SeenFile = MediaInspection['sourceIdentity'] | 'missing' | 'unknown';

export interface VideoStream {
  present: true;
  codec: string;
  codecLongName: string;
  profile: string;
  level: number | null;
  width: number;
  height: number;
  frameRate: number | null;
  pixelFormat: string;
  bitDepth: number | null;
  bitrate: number;
}

export interface AudioStream {
  present: true;
  codec: string;
  codecLongName: string;
  formatType: 'pcm' | 'pcm-float' | 'compressed' | 'unknown';
  sampleRate: number;
  channels: number;
  channelLayout: string;
  bitDepth: number | null;
  sampleFormat: string;
  bitrate: number;
}

export interface WaveformAnalysis {
  source: 'native-media-r5';
  version: 3;
  duration: number;
  sampleRate: number;
  channels: number;
  frameCount: number;
  maxPeak: number;
  /** Amplitudes from 0 to 1, by how many there are over the whole file. */
  levels: Record<'256' | '1024' | '4096' | '16384', number[]>;
  nativeWaveformLevelCount: number;
  nativeWaveformBaseFramesPerPeak: number;
}

export interface WaveformProgress {
  requestId: string;
  filePath: string;
  state: string;
  /** From 0 to 1. */
  progress: number;
}

export interface MediaFailure {
  ok: false;
  error: string;
  code: string;
  detail?: string;
  /** The program that was to tell. */
  executable?: string;
}
type Detailed<Payload> = Result<Payload> | MediaFailure;

/** Names a preparation, or a lease of its samples; only who issued it can read it. */
export type Handle = string | number;

/** What the preparation of sound answers; unlike elsewhere, `error` is a record. */
export type PreparationReply<Payload> =
  | { ok: true; apiVersion: 1; result: Payload }
  | { ok: false; apiVersion?: 1; error: { code: string; message: string } };

export interface Preparation {
  preparationHandle: Handle;
  state: PreparationState;
}

export type PreparationState = 'queued' | 'preparing' | 'ready' | 'failed' | 'cancelled';

export interface PreparedAudio {
  /** Interleaved frame by frame. */
  pcm: Float32Array;
  channels: number;
  sampleRate: number;
  frameCount: number;
  leaseHandle: Handle;
  preparationHandle: Handle;
}

export interface PreparationStats {
  entryCount: number;
  queueLength: number;
  preparingCount: number;
  preparedBytes: number;
  memoryLimitBytes: number;
}

const preparation = <Payload>() =>
  request<PreparationReply<Payload>>((message) => ({
    ok: false,
    error: { code: 'NATIVE_AUDIO_PREPARATION_UNAVAILABLE', message },
  }));
export const preparing = preparation<Preparation>();
export const noticed = preparation<unknown>();
const released = preparation<{ released: boolean }>();

export const wholeFile = (filePath?: string, sampleRate?: number, channels?: number) =>
  [text(filePath), number(sampleRate, 48000), number(channels, 2)] as const;
const range = (startSeconds?: number, durationSeconds?: number) =>
  [number(startSeconds, 0), number(durationSeconds, 30)] as const;
export const sameHandle = (handle: Handle): [Handle] => [handle];

export const mediaRequests = {
  /** What GO waits for, or soon may, doesn't stand behind the files of an import. */
  inspectMedia: request<Detailed<MediaInspection>>()(
    'morvane-media:inspect',
    (filePath?: string, isForGo?: boolean) => [text(filePath), isForGo === true],
  ),
  /** How each of these files is now, without reading it. */
  lookAtFiles: request<Result<{ seen: readonly SeenFile[] }>>()(
    'morvane-media:look-at-files',
    (files: readonly string[]) => [files],
  ),
  analyzeNativeWaveform: request<Detailed<WaveformAnalysis>>()(
    'morvane-media:native-waveform-analyze',
    (filePath?: string, requestId?: string) => [text(filePath), text(requestId)],
  ),
  /** The waveform is left out when the file is still the one that is `known`. */
  readWaveformCache: request<
    Result<{
      hit: boolean;
      analysis?: AnyRecord;
      sourceIdentity: MediaInspection['sourceIdentity'];
    }>
  >()(
    'morvane-media:waveform-cache-read',
    (filePath?: string, known?: MediaInspection['sourceIdentity']) => [text(filePath), known],
  ),
  writeWaveformCache: request<Result<{ path: string }>>()(
    'morvane-media:waveform-cache-write',
    /** Refused with `SOURCE_CHANGED` when the file isn't the one any more that was analysed. */
    (
      filePath: string,
      analysis: object | null,
      sourceIdentity: MediaInspection['sourceIdentity'],
    ) => [text(filePath), analysis, sourceIdentity],
  ),
  clearPerformanceCache: request<Result<{ removed: number; waveformFilesRemoved: number }>>()(
    'performance-cache-clear',
    () => [],
  ),
};

export const preparationRequests = {
  prepareNativeAudioRange: preparing(
    'morvane-media:prepare-audio-range',
    (
      filePath?: string,
      sampleRate?: number,
      channels?: number,
      startSeconds?: number,
      durationSeconds?: number,
    ) => [...wholeFile(filePath, sampleRate, channels), ...range(startSeconds, durationSeconds)],
  ),
  /** Continues the decoding of the stream's last range, so that ranges join without a seam. */
  prepareNativeAudioSequentialRange: preparing(
    'morvane-media:prepare-audio-sequential-range',
    (
      filePath?: string,
      sampleRate?: number,
      channels?: number,
      streamId?: string,
      startSeconds?: number,
      durationSeconds?: number,
    ) => [
      ...wholeFile(filePath, sampleRate, channels),
      text(streamId),
      ...range(startSeconds, durationSeconds),
    ],
  ),
  resetNativeAudioSequentialStream: noticed(
    'morvane-media:reset-audio-sequential-stream',
    (streamId?: string) => [text(streamId)],
  ),
  getNativeAudioPreparationState: preparation<{
    state: PreparationState;
    error?: string;
  }>()('morvane-media:get-preparation-state', sameHandle),
  releaseNativePreparedAudio: released('morvane-media:release-prepared-audio', sameHandle),
  /** With `part` only those frames come along; everything else describes the whole. */
  acquireNativePreparedAudio: preparation<PreparedAudio>()(
    'morvane-media:acquire-prepared-audio',
    (handle: Handle, part?: { first: number; count: number }) => [handle, part],
  ),
  releaseNativePreparedAudioLease: released(
    'morvane-media:release-prepared-audio-lease',
    sameHandle,
  ),
  getNativeAudioPreparationStats: preparation<PreparationStats>()(
    'morvane-media:get-preparation-stats',
    () => [],
  ),
};
