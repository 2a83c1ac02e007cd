import {
  isMainThread,
  MessageChannel,
  type MessagePort,
  receiveMessageOnPort,
  type Transferable,
  Worker,
  workerData,
} from 'node:worker_threads';

/**
 * Threads that call libraries of the system. A process that ends breaks its threads off, and in the
 * middle of such a call, or while they load the library, that crashes the process, or it waits for
 * ever. So these threads are told to end, and waited for.
 */

/** What such a thread gets at its start. */
interface Life<Start> {
  start: Start;
  /** A message tells the thread to end. */
  end: MessagePort;
  /** Becomes 1 when it calls nothing any more. */
  ended: Int32Array;
}

interface ThreadOptions {
  transfer?: readonly Transferable[];
  /** For a thread that never returns to its event loop: has it ask `mustEnd`. */
  wake?(): void;
}

/** A driver that hangs may take longer, but the program has to end. */
const LONGEST_WAIT_MS = 5000;

const running = new Map<Worker, { tellToEnd(): void; ended: Int32Array }>();

export function startNativeThread<Start>(
  file: string,
  start: Start,
  { transfer = [], wake = () => {} }: ThreadOptions = {},
): Worker {
  const { port1, port2: end } = new MessageChannel();
  const ended = new Int32Array(new SharedArrayBuffer(4));
  const life: Life<Start> = { start, end, ended };
  const thread = new Worker(file, { workerData: life, transferList: [end, ...transfer] });
  const tellToEnd = () => {
    port1.postMessage('end');
    wake();
  };
  running.set(thread, { tellToEnd, ended });
  endAtExit();
  thread.once('exit', () => running.delete(thread));
  return thread;
}

export function endNativeThread(thread: Worker): void {
  running.get(thread)?.tellToEnd();
}

let own: Life<unknown> | null = null;

/** To be called by each such thread as it begins. Answers what the thread got at its start. */
export function beginNativeThread<Start>(): Start {
  const life: Life<Start> = workerData;
  life.end.once('message', () => process.exit()).unref();
  own = life;
  endAtExit();
  return life.start;
}

/** Whether the calling thread has been told to end, without waiting for its event loop. */
export const mustEnd = () => own !== null && receiveMessageOnPort(own.end) !== undefined;

/** Whoever else has something to do at the exit does it first: this may be its end. */
function endAtExit(): void {
  process.off('exit', end).on('exit', end);
}

function end(): void {
  for (const { tellToEnd } of running.values()) tellToEnd();
  const latest = performance.now() + LONGEST_WAIT_MS;
  for (const { ended } of running.values()) {
    const left = Math.max(0, latest - performance.now());
    const hangs = Atomics.wait(ended, 0, 0, left) === 'timed-out';
    // Node would wait for it.
    if (hangs && isMainThread) process.kill(process.pid, 'SIGKILL');
  }
  if (!own) return;
  Atomics.store(own.ended, 0, 1);
  Atomics.notify(own.ended, 0);
}
