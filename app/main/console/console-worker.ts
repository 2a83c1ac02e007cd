/** The thread that writes to the console, and waits when that stands still. */
import { writeSync } from 'node:fs';
import { isatty, WriteStream } from 'node:tty';
import { parentPort, receiveMessageOnPort } from 'node:worker_threads';
import { beginNativeThread, mustEnd } from '../../morvane-native/native-thread';
import { errorCode } from '../files/error-code';
import type { Output, Piece } from './set-console-aside';

const TRY_AGAIN_MS = 20;

const unwritten = beginNativeThread<Int32Array>();
const write = { 1: writerTo(1), 2: writerTo(2) };

/** Consoles of Windows spoil letters like "ü" that are written to them as to a file. */
function writerTo(output: Output): (text: Uint8Array) => void {
  if (!isatty(output)) return (text) => writeAll(output, text);
  const console = new WriteStream(output).on('error', () => {});
  return (text) => console.write(text);
}

function writeAll(output: Output, text: Uint8Array): void {
  for (let written = 0; written < text.length; ) {
    try {
      written += writeSync(output, text, written);
    } catch (error) {
      // Otherwise nobody reads any more.
      if (errorCode(error) !== 'EAGAIN') return;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, TRY_AGAIN_MS);
    }
  }
}

const takePiece = (): Piece | undefined => parentPort && receiveMessageOnPort(parentPort)?.message;

for (;;) {
  for (let piece = takePiece(); piece; piece = takePiece()) {
    write[piece.output](piece.text);
    Atomics.sub(unwritten, 0, piece.text.length);
  }
  if (mustEnd()) break;
  Atomics.wait(unwritten, 0, 0);
}
