/*
 * Runs the sound mixer on a thread of its own and gives the caller a handle to it. Orders go out
 * through a message port and reports come back through it, while the state lies in memory that
 * both threads see. Questions are numbered, and the caller sleeps on a counter in that memory
 * until the mixer has reached its number. Reports that aren't answers go to `onReport`.
 */
import path from 'node:path';
import { MessageChannel, receiveMessageOnPort } from 'node:worker_threads';
import { endNativeThread, startNativeThread } from '../../../native-thread';
import type { Capture } from '../sinks/capture-switches';
import type { Order, Outcome, Report, StreamQuestion, WorkerStart } from '../worker/messages';
import { newStreamState, type StreamState, viewStreamState } from '../worker/stream-state';

const LONGEST_WAIT_MS = 2000;

export interface MixerThread {
  readonly state: StreamState;
  send(order: Order): void;
  /** Blocks the calling thread until the mixer has carried it out, 2 s at most. */
  ask(question: StreamQuestion): Outcome;
  /** Hands on what the thread has reported until now, without waiting for the event loop. */
  hear(): void;
  end(): void;
}

interface MixerThreadNeeds {
  capture: Capture | null;
  throughPage: boolean;
  onReport(report: Exclude<Report, { answer: number }>): void;
  /** The thread ended though nobody asked it to. */
  onDied(error: string): void;
}

export function startMixerThread(
  folder: string,
  { onReport, onDied, ...how }: MixerThreadNeeds,
): MixerThread {
  const memory = newStreamState();
  const state = viewStreamState(memory);
  const { port1: port, port2 } = new MessageChannel();
  const start: WorkerStart = { ...how, memory, port: port2 };
  const worker = startNativeThread(path.join(folder, 'mixer-worker.cjs'), start, {
    transfer: [port2],
  });
  // Neither the thread nor, further down, its port keeps the process running.
  worker.unref();

  let orders = 0;
  let ended = false;
  let failure = 'The sound mixer has stopped.';
  const outcomes = new Map<number, Outcome>();

  const take = (report: Report) => {
    if ('answer' in report) outcomes.set(report.answer, report.outcome);
    else onReport(report);
  };
  function hear(): void {
    // Takes the waiting messages off the port in order. Those taken here don't come again through
    // the `message` event.
    for (let next = receiveMessageOnPort(port); next; next = receiveMessageOnPort(port)) {
      take(next.message);
    }
  }
  port.on('message', take);
  // Must follow `on`, because adding a `message` listener makes the port hold the event loop
  // again.
  port.unref();
  // Only notes the reason. `exit` follows and reports the death, so `onDied` is called once.
  worker.on('error', (error) => {
    failure = `The sound mixer has stopped: ${error instanceof Error ? error.message : error}`;
  });
  worker.on('exit', () => {
    port.close();
    if (!ended) onDied(failure);
  });

  return {
    state,
    hear,
    send: (order) => port.postMessage(order),

    ask(question) {
      orders += 1;
      const number = orders;
      port.postMessage({ ...question, number } satisfies Order);
      const latest = performance.now() + LONGEST_WAIT_MS;
      // A wake-up need not be for this question: if number 3 timed out, number 4 may see the
      // counter reach 3 first and sleeps again for the time left.
      for (let left = LONGEST_WAIT_MS; left > 0; left = latest - performance.now()) {
        const answered = Atomics.load(state.answered, 0);
        if (answered >= number) break;
        // Returns at once if the counter has moved on since it was read, so no answer is slept
        // through.
        Atomics.wait(state.answered, 0, answered, left);
      }
      // While this thread slept, the event loop couldn't deliver the outcome, so it is fetched
      // here.
      hear();
      const outcome = outcomes.get(number);
      // Also drops late outcomes of earlier questions that had timed out.
      outcomes.clear();
      return outcome ?? { ok: false, error: 'The audio output does not answer.' };
    },

    end() {
      // Set before the thread ends, so that `exit` doesn't report it as a death.
      ended = true;
      endNativeThread(worker);
    },
  };
}
