import path from 'node:path';
import { errorText } from '../../../../morvane-core/error-text';
import { identify, type LookAtFile } from '../preparation/file-identity';
import type { Analysing, Order } from '../worker/messages';

type AnalysisNow = Analysing | { state: 'cancelled' };

export interface RunningAnalysis {
  readonly ended: Promise<Exclude<AnalysisNow, { state: 'running' }>>;
  /** Cancels it. Without effect once it has ended. */
  stop(): void;
}

/** The waveforms that the analysing thread works out for this one. */
export class Analyses {
  readonly #running = new Map<number, (now: AnalysisNow) => void>();
  #lastId = 0;

  constructor(
    private readonly send: (order: Order) => void,
    private readonly lookAtFile: LookAtFile,
  ) {}

  /** The progress runs from 0 to 1. */
  start(file: string, onProgress: (progress: number) => void): RunningAnalysis {
    const source = path.resolve(file);
    this.#lastId += 1;
    const id = this.#lastId;
    const ended: RunningAnalysis['ended'] = new Promise((resolve) => {
      this.#running.set(id, (now) => {
        if (now.state === 'running') return onProgress(now.progress);
        this.#running.delete(id);
        resolve(now);
      });
    });
    this.#begin(id, source);
    return { ended, stop: () => this.#stop(id) };
  }

  /** On Windows, a name such as `CON.mp3` without a file is the console: a decoder waits for it. */
  async #begin(id: number, file: string): Promise<void> {
    try {
      await identify(file, this.lookAtFile);
      if (this.#running.has(id)) this.send({ analyse: id, file });
    } catch (error) {
      this.update(id, { state: 'failed', error: errorText(error) });
    }
  }

  #stop(id: number): void {
    if (!this.#running.has(id)) return;
    this.update(id, { state: 'cancelled' });
    this.send({ stopAnalysing: id });
  }

  /** The analysing thread tells of an analysis, which may have been stopped since. */
  update(id: number, now: AnalysisNow): void {
    this.#running.get(id)?.(now);
  }

  /** The analysing thread has ended. */
  allLost(): void {
    for (const id of this.#running.keys()) {
      this.update(id, { state: 'failed', error: 'The analysis ended unexpectedly.' });
    }
  }
}
