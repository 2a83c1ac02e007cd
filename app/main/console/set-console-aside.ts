import path from 'node:path';
import type { Worker } from 'node:worker_threads';
import { startNativeThread } from '../../morvane-native/native-thread';

/** 1 is for what happens, 2 for what goes wrong. */
export type Output = 1 | 2;

export interface Piece {
  output: Output;
  text: Uint8Array;
}

/** So many bytes wait for a console that stands still. What comes then is left out. */
const MOST_UNWRITTEN = 1_000_000;

/**
 * Has a thread of its own write all that this process prints. A console can stand still for as long
 * as somebody likes, by a click into it on Windows or by Ctrl+S elsewhere, and whoever writes waits.
 */
export function setConsoleAside(appFolder: string): void {
  const unwritten = new Int32Array(new SharedArrayBuffer(4));
  let thread: Worker | null = null;
  let leftOut = 0;

  function count(bytes: number): void {
    Atomics.add(unwritten, 0, bytes);
    Atomics.notify(unwritten, 0);
  }

  function start(): Worker {
    const file = path.join(appFolder, 'main/console/console-worker.js');
    const started = startNativeThread(file, unwritten, { wake: () => count(1) });
    started.unref();
    return started;
  }

  function send(output: Output, text: Uint8Array): void {
    thread ??= start();
    thread.postMessage({ output, text } satisfies Piece);
    count(text.length);
  }

  function write(output: Output, text: Uint8Array): void {
    if (Atomics.load(unwritten, 0) > MOST_UNWRITTEN) {
      leftOut += 1;
      return;
    }
    if (leftOut > 0) send(2, Buffer.from(`[Tavolen] ${leftOut} messages are missing here.\n`));
    leftOut = 0;
    send(output, text);
  }

  const writeTo =
    (output: Output) =>
    (text: string | Uint8Array, ...more: unknown[]): boolean => {
      write(output, Buffer.from(text));
      const done = more.at(-1);
      if (typeof done === 'function') process.nextTick(done);
      return true;
    };
  process.stdout.write = writeTo(1);
  process.stderr.write = writeTo(2);

  // Node writes its own warnings past these, in every thread and in programs that it runs.
  process.env.NODE_NO_WARNINGS = '1';
  process.removeAllListeners('warning').on('warning', (warning) => console.warn(warning));
}
