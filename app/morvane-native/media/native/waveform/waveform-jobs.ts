import type { Handle } from '../../../../bridge/requests/media';
import { errorText } from '../../../../morvane-core/error-text';
import type { LookAtFile, MediaInfo, WaveformJob } from '../../module';
import { identify } from '../preparation/file-identity';
import type { Analysing, Order } from '../worker/messages';
import { peaksOfRange } from './peak-blocks';

interface Job {
  media: Handle;
  now: Analysing | { state: 'cancelled' };
}

/** Opened files and the analyses of their waveforms. Unknown handles answer null. */
export class WaveformJobs {
  readonly #files = new Map<Handle, { file: string; info: MediaInfo | null }>();
  readonly #jobs = new Map<Handle, Job>();
  #lastId = 0;

  constructor(
    private readonly send: (order: Order) => void,
    private readonly lookAtFile: LookAtFile,
  ) {}

  open(file: string): Handle {
    this.#lastId += 1;
    this.#files.set(this.#lastId, { file, info: null });
    return this.#lastId;
  }

  /** Null also until an analysis has read the file. */
  info(media: Handle): MediaInfo | null {
    return this.#files.get(media)?.info ?? null;
  }

  close(media: Handle): void {
    this.#files.delete(media);
  }

  start(media: Handle): Handle | null {
    const opened = this.#files.get(media);
    if (!opened) return null;
    this.#lastId += 1;
    this.#jobs.set(this.#lastId, { media, now: { state: 'running', progress: 0 } });
    this.#begin(this.#lastId, opened.file);
    return this.#lastId;
  }

  /** On Windows, a name such as `CON.mp3` without a file is the console: a decoder waits for it. */
  async #begin(id: number, file: string): Promise<void> {
    try {
      await identify(file, this.lookAtFile);
      if (this.#jobs.get(id)?.now.state === 'running') this.send({ analyse: id, file });
    } catch (error) {
      this.update(id, { state: 'failed', error: errorText(error) });
    }
  }

  status(id: Handle): WaveformJob | null {
    const now = this.#jobs.get(id)?.now;
    if (!now) return null;
    const waveform = now.state === 'completed' ? now.waveform : null;
    return {
      state: now.state,
      progress: now.state === 'running' ? now.progress : Number(waveform !== null),
      message: now.state === 'failed' ? now.error : '',
      waveformFrameCount: waveform?.frames ?? 0,
      waveformLevelCount: waveform ? 1 : 0,
      waveformBaseFramesPerPeak: waveform?.framesPerBlock ?? 0,
    };
  }

  /** Null also until the job has completed. */
  peaks(id: Handle, startFrame: number, endFrame: number, count: number): Float32Array | null {
    const now = this.#jobs.get(id)?.now;
    return now?.state === 'completed'
      ? peaksOfRange(now.waveform, startFrame, endFrame, count)
      : null;
  }

  cancel(id: Handle): boolean {
    const job = this.#jobs.get(id);
    if (job?.now.state === 'running') {
      job.now = { state: 'cancelled' };
      this.send({ stopAnalysing: Number(id) });
    }
    return job !== undefined;
  }

  release(id: Handle): boolean {
    this.cancel(id);
    return this.#jobs.delete(id);
  }

  /** The analysing thread tells of an analysis. */
  update(id: number, now: Analysing): void {
    const job = this.#jobs.get(id);
    if (job?.now.state !== 'running') return;
    job.now = now;
    const opened = this.#files.get(job.media);
    if (!opened || now.state !== 'completed') return;
    const { frames, sampleRate, channels } = now.waveform;
    opened.info = {
      frameCount: frames,
      sampleRate,
      channels,
      durationSeconds: frames / sampleRate,
    };
  }

  /** The analysing thread has ended. */
  analysesLost(): void {
    for (const id of this.#jobs.keys()) {
      this.update(Number(id), { state: 'failed', error: 'The analysis ended unexpectedly.' });
    }
  }
}
