import type {
  Handle,
  Preparation,
  PreparationReply,
  PreparationState,
  PreparationStats,
  PreparedAudio,
} from '../../bridge/requests/media';

/** What every operation of the module answers. */
export type MediaReply<Payload = object> = PreparationReply<Payload>;

/** What stands at a path, or why nobody can tell. A drive that is gone may take long to answer. */
export type LookAtFile = (
  file: string,
) => Promise<
  { isFile: boolean; size: number; modifiedMs: number } | { error: string; isMissing: boolean }
>;

/**
 * What the media module offers. Each operation answers at once, from what is known: decoding and
 * analysing happen elsewhere, and callers ask again.
 */
export interface MediaModule {
  /** Names the program that decodes, and whom to ask for files. Called once, before anything else. */
  useDecoder(ffmpeg: string, lookAtFile: LookAtFile): MediaReply;

  openMedia(file: string): MediaReply<{ mediaHandle: Handle }>;
  /** Known once an analysis of the file has completed. */
  getMediaInfo(media: Handle): MediaReply<MediaInfo>;
  releaseMedia(media: Handle): MediaReply;

  startWaveformAnalysis(media: Handle): MediaReply<{ jobId: Handle }>;
  getJobStatus(job: Handle): MediaReply<WaveformJob>;
  /** The lowest and the highest sample of each of `peakCount` equal parts, in pairs. */
  getWaveformRange(
    job: Handle,
    startFrame: number,
    endFrame: number,
    peakCount: number,
  ): MediaReply<{ peaks: Float32Array }>;
  cancelJob(job: Handle): MediaReply;
  releaseJob(job: Handle): MediaReply;

  prepareAudio(file: string, sampleRate: number, channels: number): MediaReply<Preparation>;
  prepareAudioRange(
    file: string,
    sampleRate: number,
    channels: number,
    startSeconds: number,
    durationSeconds: number,
  ): MediaReply<Preparation>;
  /** As a range, but its decoder waits for the range that goes on from there. */
  prepareAudioSequentialRange(
    file: string,
    sampleRate: number,
    channels: number,
    stream: string,
    startSeconds: number,
    durationSeconds: number,
  ): MediaReply<Preparation>;
  resetAudioSequentialStream(stream: string): MediaReply;

  getPreparationState(preparation: Handle): MediaReply<{ state: PreparationState; error?: string }>;
  cancelPreparation(preparation: Handle): MediaReply;
  /** The samples stay as long as a lease of them does. */
  releasePreparedAudio(preparation: Handle): MediaReply<{ released: boolean }>;
  /** The samples are shared between all who ask, and must not be written to. */
  acquirePreparedAudio(preparation: Handle): MediaReply<PreparedAudio>;
  getLeasedAudio(lease: Handle): MediaReply<PreparedAudio>;
  releasePreparedAudioLease(lease: Handle): MediaReply<{ released: boolean }>;
  getPreparationStats(): MediaReply<PreparationStats>;
  /** Gives back everything that is held. */
  shutdownPreparationManager(): MediaReply;
}

export interface MediaInfo {
  frameCount: number;
  sampleRate: number;
  durationSeconds: number;
  channels: number;
}

export interface WaveformJob {
  state: 'running' | 'completed' | 'failed' | 'cancelled';
  /** From 0 to 1. */
  progress: number;
  message: string;
  waveformFrameCount: number;
  waveformLevelCount: number;
  waveformBaseFramesPerPeak: number;
}
