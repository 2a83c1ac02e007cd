import type { LookAtFile } from './native/preparation/file-identity';
import { PcmMemory } from './native/preparation/memory';
import { Preparations } from './native/preparation/preparations';
import { Analyses } from './native/waveform/analyses';
import { createMediaThread } from './native/worker/media-thread';

/** Decodes and analyses media files. Programs do the work, and threads steer them. */
export interface MediaEngine {
  /** All answer at once, from what is known. Whoever waits for a sound asks again. */
  readonly preparations: Omit<Preparations, 'update' | 'decodersLost'>;
  readonly analyse: Analyses['start'];
}

/** `threads` is the folder of the built threads, `ffmpeg` the program that decodes. */
export function createMediaEngine(
  threads: string,
  ffmpeg: string,
  lookAtFile: LookAtFile,
): MediaEngine {
  const memory = new PcmMemory();
  const start = { ffmpeg, memory: memory.shared };
  const decoding = createMediaThread(threads, start, {
    onReport: (report) => 'decoding' in report && preparations.update(report.decoding, report.now),
    onLost: () => preparations.decodersLost(),
  });
  // Analyses have a thread of their own, so that no sound waits for them.
  const analysing = createMediaThread(threads, start, {
    onReport: (report) => 'analysis' in report && analyses.update(report.analysis, report.now),
    onLost: () => analyses.allLost(),
  });
  const preparations = new Preparations(memory, decoding.send, lookAtFile);
  const analyses = new Analyses(analysing.send, lookAtFile);
  decoding.start();
  return { preparations, analyse: (...analysis) => analyses.start(...analysis) };
}
