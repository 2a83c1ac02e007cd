import path from 'node:path';
import type { Worker } from 'node:worker_threads';
import { startNativeThread } from '../../../native-thread';
import type { Order, Report, ThreadStart } from './messages';

export interface MediaThread {
  /** Starts the thread, so that the first order needn't wait for that. */
  start(): void;
  /** Starts the thread when it doesn't run. */
  send(order: Order): void;
}

export interface ThreadListener {
  onReport(report: Report): void;
  /** What the thread was doing is lost; the next order starts it again. */
  onLost(): void;
}

/** `folder` is that of the built threads. */
export function createMediaThread(
  folder: string,
  data: ThreadStart,
  listener: ThreadListener,
): MediaThread {
  let running: Worker | null = null;

  function run(): Worker {
    const worker = startNativeThread(path.join(folder, 'media-worker.cjs'), data);
    worker.on('message', listener.onReport);
    worker.on('error', (error) =>
      console.warn('[media] a decoding or analysing thread failed', error),
    );
    worker.once('exit', () => {
      running = null;
      listener.onLost();
    });
    // A thread that waits keeps no process alive. Listening takes this back, so it comes last.
    worker.unref();
    return worker;
  }

  function start(): Worker {
    running ??= run();
    return running;
  }

  return {
    start: () => void start(),
    send: (order) => start().postMessage(order),
  };
}
