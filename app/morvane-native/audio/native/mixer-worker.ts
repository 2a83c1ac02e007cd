/** The thread in which all sound is mixed, so that nothing the main thread does can disturb it. */
import { openPageDoor } from '../../../bridge/page-door';
import { createSystemClock } from '../../../morvane-core/clock';
import { errorText } from '../../../morvane-core/error-text';
import { beginNativeThread } from '../../native-thread';
import { Mixer } from './mixer/mixer';
import { warmUp } from './mixer/warm-up';
import { createCaptureDevice } from './sinks/capture-device';
import type { Endpoint, OutputDevices } from './sinks/output-devices';
import { createPageDevices } from './sinks/page-devices';
import { findShortRoad } from './sinks/short-road';
import type { Order, Outcome, Report, WorkerStart } from './worker/messages';
import { createOutput } from './worker/output';
import { viewStreamState } from './worker/stream-state';
import { raiseThreadPriority } from './worker/thread-priority';

/** What the sound page sends is small. Sound itself only goes the other way. */
const LARGEST_MESSAGE = 1024 * 1024;

const { capture, throughPage, memory, port } = beginNativeThread<WorkerStart>();
const tell = (report: Report) => port.postMessage(report);
const tellEndpoints = (endpoints: readonly Endpoint[]) => tell({ endpoints });
const state = viewStreamState(memory);
const mixer = new Mixer();
const clock = createSystemClock();
let expectPage = () => {};

async function findDevices(): Promise<OutputDevices> {
  if (capture) {
    const device = createCaptureDevice(clock, capture);
    tellEndpoints(await device.endpoints());
    return device;
  }
  if (!throughPage) {
    const devices = await findShortRoad(process.platform, {
      clock,
      onEndpoints: tellEndpoints,
      onServerBack: () => tell({ serverBack: true }),
    });
    if (devices) return devices;
  }
  const devices = createPageDevices({
    door: await openPageDoor(LARGEST_MESSAGE),
    onEndpoints: tellEndpoints,
    onPageLost: () => tell({ pageLost: true }),
  });
  expectPage = () => tell({ openPage: devices.expectPage() });
  expectPage();
  return devices;
}

async function work(): Promise<void> {
  const devices = await findDevices();
  devices.endpoints().then(() => tell({ devicesKnown: true }));
  // This costs no time: the sound page needs a moment to open.
  warmUp();
  if (!capture) raiseThreadPriority();
  const output = createOutput({
    clock,
    devices,
    mixer,
    state,
    lost: (lost) => tell({ lost }),
    restored: () => tell({ restored: true }),
  });
  // Before this thread says that it has ended.
  process.prependListener('exit', output.end);

  async function outcomeOf(doing: Promise<void>): Promise<Outcome> {
    let failure = 'The audio output has been closed.';
    try {
      await doing;
      const endpoint = output.endpoint();
      if (endpoint) return { ok: true, endpoint };
    } catch (error) {
      failure = errorText(error);
    }
    return { ok: false, error: failure, endpoint: output.endpoint() };
  }

  port.on('message', async (order: Order) => {
    if ('mixer' in order) {
      output.change(() => {
        for (const [name, ...args] of order.mixer) {
          (mixer[name] as (...args: unknown[]) => void)(...args);
        }
      });
    } else if ('ltc' in order) {
      output.timecode(order);
    } else if ('page' in order) {
      expectPage();
    } else if ('number' in order) {
      tell({ answer: order.number, outcome: await outcomeOf(output.order(order)) });
      Atomics.store(state.answered, 0, order.number);
      Atomics.notify(state.answered, 0);
    } else {
      output.order(order);
    }
  });
}

work();
