/** The thread through which all MIDI goes out, so that time code keeps its time. */
import { parentPort, receiveMessageOnPort } from 'node:worker_threads';
import { Output } from '@julusian/midi/lazy';
import { errorText } from '../../../morvane-core/error-text';
import { beginNativeThread, mustEnd } from '../../native-thread';
import { LOOPBACK, type Port } from './ports/port-names';
import { openSystemPort } from './ports/system-ports';
import { createMtcSender } from './timecode/mtc-sender';
import { threadTime } from './timecode/timeline';
import type { Order, Outcome, Report, ThreadStart } from './worker/messages';

/**
 * How late a sleep may end. The rest of each wait is spent awake; Windows wakes threads only with
 * its tick of 15.6 ms.
 */
const SLEEP_ENDS_LATE_MS = process.platform === 'win32' ? 16 : 0.3;

const { orders, bell } = beginNativeThread<ThreadStart>();
const report = (message: Report) => parentPort?.postMessage(message);
const outputs = new Map<string, Output>();
const timecode = createMtcSender(send);

function send(to: string, message: readonly number[]): void {
  if (to === LOOPBACK) {
    report({ loopback: message, at: threadTime() });
    return;
  }
  try {
    outputs.get(to)?.sendMessage([...message]);
  } catch (error) {
    close(to);
    report({ lost: to, error: errorText(error) });
  }
}

function open({ id, system }: Port): Outcome {
  if (id === LOOPBACK) return null;
  try {
    const output = new Output();
    openSystemPort(output, system);
    outputs.set(id, output);
    return null;
  } catch (error) {
    return errorText(error);
  }
}

function close(id: string): void {
  outputs.get(id)?.destroy();
  outputs.delete(id);
}

function carryOut(order: Order): void {
  if ('open' in order) {
    order.answer.postMessage(open(order.open));
    Atomics.store(order.answered, 0, 1);
    Atomics.notify(order.answered, 0);
  } else if ('close' in order) close(order.close);
  else if ('send' in order) send(order.to, order.send);
  else if ('follow' in order) timecode.follow(order.follow);
  else timecode.stop(order.stop);
}

// This thread never returns to the event loop, whose timers are too coarse for time code.
for (;;) {
  const heard = Atomics.load(bell, 0);
  for (let next = receiveMessageOnPort(orders); next; next = receiveMessageOnPort(orders)) {
    carryOut(next.message);
  }
  if (mustEnd()) break;
  const sleep = timecode.sendDue(threadTime()) - threadTime() - SLEEP_ENDS_LATE_MS;
  if (sleep > 0) Atomics.wait(bell, 0, heard, sleep);
}
