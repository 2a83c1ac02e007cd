/** The thread that steers the decoders, so that the main thread never waits for one. */
import { parentPort, workerData } from 'node:worker_threads';
import { DecodeQueue } from './preparation/decode-queue';
import { PcmMemory } from './preparation/memory';
import type { Order, Report, ThreadStart } from './worker/messages';

const { ffmpeg, memory }: ThreadStart = workerData;
const report = (message: Report) => parentPort?.postMessage(message);

const queue = new DecodeQueue(ffmpeg, new PcmMemory(memory), (decoding, now) =>
  report({ decoding, now }),
);

parentPort?.on('message', (order: Order) => {
  if ('decode' in order) queue.add(order.decode, order.sound);
  else if ('stopDecoding' in order) queue.stop(order.stopDecoding);
  else queue.endStream(order.endStream);
});
