/** The thread in which all sound is mixed, so that nothing the main thread does can disturb it. */
import { createSystemClock } from '../../../morvane-core/clock';
import { errorText } from '../../../morvane-core/error-text';
import { beginNativeThread } from '../../native-thread';
import { Mixer } from './mixer/mixer';
import { warmUp } from './mixer/warm-up';
import { findDevices } from './worker/find-devices';
import type { Order, Outcome, Report, WorkerStart } from './worker/messages';
import { createOutput } from './worker/output';
import { viewStreamState } from './worker/stream-state';
import { raiseThreadPriority } from './worker/thread-priority';

const { memory, port, ...how } = beginNativeThread<WorkerStart>();
const tell = (report: Report) => port.postMessage(report);
const state = viewStreamState(memory);
const mixer = new Mixer();
const clock = createSystemClock();

async function work(): Promise<void> {
  let moveOn = () => {};
  const { devices, pageGone } = await findDevices({
    ...how,
    clock,
    tell,
    onReplaced: () => moveOn(),
  });
  devices.endpoints().then(() => tell({ devicesKnown: true }));
  // This costs no time: the sound page needs a moment to open.
  warmUp();
  if (!how.capture) raiseThreadPriority();
  const output = createOutput({
    clock,
    devices,
    mixer,
    state,
    lost: (lost) => tell({ lost }),
    restored: (restored) => tell({ restored }),
  });
  moveOn = output.moveOn;
  // Before this thread says that it has ended.
  process.prependListener('exit', output.end);

  async function outcomeOf(doing: Promise<void>): Promise<Outcome> {
    let failure = 'The audio output has been closed.';
    try {
      await doing;
      const endpoint = output.endpoint();
      if (endpoint) return { ok: true, endpoint, unheard: output.unheard() };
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
      pageGone();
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
