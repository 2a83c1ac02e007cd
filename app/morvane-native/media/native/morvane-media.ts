/** Decodes and analyses media files. Programs do the work, and threads steer them. */
import path from 'node:path';
import type { Preparation } from '../../../bridge/requests/media';
import type { LookAtFile, MediaModule, MediaReply } from '../module';
import { PcmMemory } from './preparation/memory';
import { Preparations } from './preparation/preparations';
import { WaveformJobs } from './waveform/waveform-jobs';
import { createMediaThread, type MediaThread } from './worker/media-thread';
import type { SoundRange } from './worker/messages';

const memory = new PcmMemory();
/** Analyses have a thread of their own, so that no sound waits for them. */
const threads: { decoding?: MediaThread; analysing?: MediaThread } = {};
let lookAtFile: LookAtFile;
const preparations = new Preparations(
  memory,
  (order) => threads.decoding?.send(order),
  (file) => lookAtFile(file),
);
const waveforms = new WaveformJobs(
  (order) => threads.analysing?.send(order),
  (file) => lookAtFile(file),
);

const done = <Payload>(result: Payload): MediaReply<Payload> => ({
  ok: true,
  apiVersion: 1,
  result,
});

const answer =
  (code: string, message: string) =>
  <Payload>(result: Payload | null): MediaReply<Payload> =>
    result === null ? { ok: false, apiVersion: 1, error: { code, message } } : done(result);

const preparation = answer('PREPARATION_NOT_FOUND', 'This sound is not prepared.');
const analysis = answer('ANALYSIS_NOT_FOUND', 'This file has not been analysed.');

function prepare(
  wanted: Pick<SoundRange, 'file' | 'sampleRate' | 'channels' | 'stream'>,
  startSeconds = 0,
  durationSeconds = Number.POSITIVE_INFINITY,
): MediaReply<Preparation> {
  const preparationHandle = preparations.prepare({
    ...wanted,
    file: path.resolve(wanted.file),
    from: Math.round(startSeconds * wanted.sampleRate),
    to: Math.round((startSeconds + durationSeconds) * wanted.sampleRate),
  });
  return done({ preparationHandle, state: 'queued' });
}

const media: MediaModule = {
  useDecoder(ffmpeg, look) {
    lookAtFile = look;
    const start = { ffmpeg, memory: memory.shared };
    threads.decoding = createMediaThread(start, {
      onReport: (report) =>
        'decoding' in report && preparations.update(report.decoding, report.now),
      onLost: () => preparations.decodersLost(),
    });
    threads.decoding.start();
    threads.analysing = createMediaThread(start, {
      onReport: (report) => 'analysis' in report && waveforms.update(report.analysis, report.now),
      onLost: () => waveforms.analysesLost(),
    });
    return done({});
  },

  openMedia: (file) => done({ mediaHandle: waveforms.open(path.resolve(file)) }),
  getMediaInfo: (opened) => analysis(waveforms.info(opened)),
  releaseMedia(opened) {
    waveforms.close(opened);
    return done({});
  },
  startWaveformAnalysis(opened) {
    const jobId = waveforms.start(opened);
    return analysis(jobId === null ? null : { jobId });
  },
  getJobStatus: (job) => analysis(waveforms.status(job)),
  getWaveformRange(job, ...range) {
    const peaks = waveforms.peaks(job, ...range);
    return analysis(peaks && { peaks });
  },
  cancelJob: (job) => analysis(waveforms.cancel(job) ? {} : null),
  releaseJob: (job) => analysis(waveforms.release(job) ? {} : null),

  prepareAudio: (file, sampleRate, channels) => prepare({ file, sampleRate, channels }),
  prepareAudioRange: (file, sampleRate, channels, startSeconds, durationSeconds) =>
    prepare({ file, sampleRate, channels }, startSeconds, durationSeconds),
  prepareAudioSequentialRange: (file, sampleRate, channels, stream, ...range) =>
    prepare({ file, sampleRate, channels, stream }, ...range),
  resetAudioSequentialStream(stream) {
    preparations.endStream(stream);
    return done({});
  },

  getPreparationState: (handle) => preparation(preparations.state(handle)),
  cancelPreparation: (handle) => preparation(preparations.cancel(handle) ? {} : null),
  releasePreparedAudio: (handle) =>
    preparation(preparations.release(handle) ? { released: true } : null),
  acquirePreparedAudio: (handle) => preparation(preparations.acquire(handle)),
  getLeasedAudio: (lease) => preparation(preparations.leased(lease)),
  releasePreparedAudioLease: (lease) =>
    preparation(preparations.releaseLease(lease) ? { released: true } : null),
  getPreparationStats: () => done(preparations.stats()),
  shutdownPreparationManager() {
    preparations.releaseAll();
    return done({});
  },
};

// A module offers its operations one by one.
export const {
  useDecoder,
  openMedia,
  getMediaInfo,
  releaseMedia,
  startWaveformAnalysis,
  getJobStatus,
  getWaveformRange,
  cancelJob,
  releaseJob,
  prepareAudio,
  prepareAudioRange,
  prepareAudioSequentialRange,
  resetAudioSequentialStream,
  getPreparationState,
  cancelPreparation,
  releasePreparedAudio,
  acquirePreparedAudio,
  getLeasedAudio,
  releasePreparedAudioLease,
  getPreparationStats,
  shutdownPreparationManager,
} = media;
