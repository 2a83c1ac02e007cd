/** A thread that steers decoders, so that the main thread never waits for one. */
import { parentPort } from 'node:worker_threads';
import { errorText } from '../../../morvane-core/error-text';
import { beginNativeThread } from '../../native-thread';
import { loadFastStart } from '../../programs/start-program';
import { DecodeQueue } from './preparation/decode-queue';
import { PcmMemory } from './preparation/memory';
import { type Analysis, analyse } from './waveform/analyse';
import type { Analysing, Order, Report, ThreadStart } from './worker/messages';

const { ffmpeg, memory } = beginNativeThread<ThreadStart>();
const report = (message: Report) => parentPort?.postMessage(message);

const queue = new DecodeQueue(ffmpeg, new PcmMemory(memory), (decoding, now) =>
  report({ decoding, now }),
);
const analyses = new Map<number, Analysis>();

function startAnalysis(id: number, file: string): void {
  const tell = (now: Analysing) => {
    if (analyses.has(id)) report({ analysis: id, now });
  };
  const analysis = analyse(ffmpeg, file, (progress) => tell({ state: 'running', progress }));
  analyses.set(id, analysis);
  analysis.done
    .then(
      (waveform) => tell({ state: 'completed', waveform }),
      (error) => tell({ state: 'failed', error: errorText(error) }),
    )
    .finally(() => analyses.delete(id));
}

function take(order: Order): void {
  if ('decode' in order) queue.add(order.decode, order.sound);
  else if ('stopDecoding' in order) queue.stop(order.stopDecoding);
  else if ('endStream' in order) queue.endStream(order.endStream);
  else if ('analyse' in order) startAnalysis(order.analyse, order.file);
  else {
    analyses.get(order.stopAnalysing)?.stop();
    analyses.delete(order.stopAnalysing);
  }
}

// Orders wait until then, also those that have come already.
loadFastStart().then(() => parentPort?.on('message', take));
