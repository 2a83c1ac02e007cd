/** The thread in which all sound is mixed, so that nothing the main thread does can disturb it. */
import { workerData } from 'node:worker_threads';
import { Mixer } from './mixer/mixer';
import { createCaptureDevice } from './sinks/capture-device';
import type { Order, Report, WorkerStart } from './worker/messages';
import { createOutput } from './worker/output';
import { viewStreamState } from './worker/stream-state';

const { capture, memory, port } = workerData as WorkerStart;
const tell = (report: Report) => port.postMessage(report);
const state = viewStreamState(memory);
const mixer = new Mixer();
const devices = createCaptureDevice(capture ?? { outputs: 2 });
const output = createOutput({ devices, mixer, state, lost: (lost) => tell({ lost }) });

async function carryOut(order: Order): Promise<void> {
  if ('mixer' in order) {
    const [name, ...args] = order.mixer;
    (mixer[name] as (...args: unknown[]) => void)(...args);
  } else if ('ltc' in order) {
    output.timecode(order);
  } else if ('stream' in order) {
    const outcome = await output.order(order);
    tell({ answer: order.number, outcome });
    Atomics.store(state.answered, 0, order.number);
    Atomics.notify(state.answered, 0);
  }
}

port.on('message', carryOut);
devices.endpoints().then((endpoints) => tell({ endpoints }));
