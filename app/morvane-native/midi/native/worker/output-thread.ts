import path from 'node:path';
import { MessageChannel, receiveMessageOnPort } from 'node:worker_threads';
import { startNativeThread } from '../../../native-thread';
import type { Port } from '../ports/port-names';
import type { Order, Outcome, Report, ThreadStart } from './messages';

const LONGEST_WAIT_MS = 2000;

interface OutputThread {
  send(order: Exclude<Order, { open: Port }>): void;
  /**
   * Blocks the calling thread until the port is open, 2 s at most. Throws when it can't be opened.
   */
  open(port: Port): void;
}

interface ThreadListener {
  onReport(report: Report): void;
  /** The thread ended by itself. The next order starts it again. */
  onDied(): void;
}

/** `threads` is the folder of the built threads. */
export function createOutputThread(
  threads: string,
  { onReport, onDied }: ThreadListener,
): OutputThread {
  let running: ReturnType<typeof run> | null = null;

  function run() {
    const { port1: orders, port2 } = new MessageChannel();
    const bell = new Int32Array(new SharedArrayBuffer(4));
    const start: ThreadStart = { orders: port2, bell };
    const file = path.join(threads, 'midi-worker.cjs');
    const worker = startNativeThread(file, start, { transfer: [port2], wake: () => ring(bell) });
    worker.on('message', onReport);
    worker.on('error', (error) => console.warn('[midi] the output thread failed', error));
    worker.once('exit', () => {
      running = null;
      orders.close();
      onDied();
    });
    // The thread must not keep a process alive that has nothing else to do. Listening would undo
    // this, so it comes last.
    worker.unref();
    return { orders, bell };
  }

  function give(order: Order): void {
    running ??= run();
    const { orders, bell } = running;
    orders.postMessage(order, 'answer' in order ? [order.answer] : []);
    ring(bell);
  }

  // The thread takes a moment to start, for which no cue should wait.
  running = run();
  return {
    send: give,
    open(port) {
      const { port1, port2: answer } = new MessageChannel();
      const answered = new Int32Array(new SharedArrayBuffer(4));
      give({ open: port, answered, answer });
      Atomics.wait(answered, 0, 0, LONGEST_WAIT_MS);
      const outcome: { message: Outcome } | undefined = receiveMessageOnPort(port1);
      port1.close();
      if (!outcome) {
        // Opened too late it would stay open, and where a port admits one only, block the next try.
        give({ close: port.id });
        throw new Error('It does not answer.');
      }
      if (outcome.message !== null) throw new Error(outcome.message);
    },
  };
}

function ring(bell: Int32Array): void {
  Atomics.add(bell, 0, 1);
  Atomics.notify(bell, 0);
}
