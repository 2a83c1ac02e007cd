import { createQueue } from '../../../../morvane-core/queue';
import { LtcSignal } from '../mixer/ltc-signal';
import type { LtcOrder, StreamOrder } from './messages';
import {
  createOutputDevice,
  LINGER_MS,
  type OutputDevice,
  type OutputDeviceNeeds,
} from './output-device';

export interface Output
  extends Pick<OutputDevice, 'endpoint' | 'unheard' | 'moveOn' | 'change' | 'end'> {
  /** Carries out one order after the other. Rejects with a text for the operator. */
  order(order: StreamOrder): Promise<void>;
  timecode(order: LtcOrder): void;
}

/**
 * The one output stream. Pages open it for their voices; timecode keeps its device playing also
 * while the voices are held or the stream is closed.
 */
export function createOutput(needs: Omit<OutputDeviceNeeds, 'queue'>): Output {
  const { clock, mixer } = needs;
  const queue = createQueue();
  const device = createOutputDevice({ ...needs, queue });
  const { change } = device;
  /** Whether the stream is open for voices. Timecode may need its device without that. */
  let forVoices = false;
  let stopSettling = () => {};
  change(() => mixer.holdVoices());

  /** Stops or closes the device when neither voices nor timecode need it any more. */
  async function settle(): Promise<void> {
    if (mixer.state.ltc.size > 0) return;
    if (!forVoices) device.close();
    else if (mixer.state.voicesHeld) device.stop();
  }
  function settleSoon(): void {
    stopSettling();
    stopSettling = clock.after(LINGER_MS, () => queue(settle));
  }

  /** To be called in turn: the session's start may still be waiting for a device. */
  async function stopTimecode(session: number): Promise<void> {
    change(() => mixer.removeTimecode(session));
    settleSoon();
  }

  function changeTimecode(order: Exclude<LtcOrder, { ltc: 'stop' }>): void {
    const signal = mixer.state.ltc.get(order.session);
    if (order.ltc === 'seek') signal?.seek(order.frame, order.number);
    else if (signal) signal.state.paused = order.ltc === 'pause';
  }

  async function carryOut(order: StreamOrder): Promise<void> {
    switch (order.stream) {
      case 'open':
        await device.open(order.endpointId, order.before);
        forVoices = true;
        return;
      case 'start':
        await device.start();
        change(() => mixer.letVoicesGo());
        return;
      case 'stop':
        change(() => mixer.holdVoices());
        return settleSoon();
      case 'close':
        change(() => mixer.holdVoices());
        forVoices = false;
        if (order.atOnce) device.close();
        return settleSoon();
      case 'start-ltc': {
        const endpoint = device.endpoint() ?? (await device.open(''));
        const { output } = order.settings;
        if (output >= endpoint.channels) {
          settleSoon();
          throw new Error(
            `Output ${output + 1} doesn't exist: ${endpoint.name} has ${endpoint.channels}.`,
          );
        }
        await device.start();
        change(() => mixer.setTimecode(order.session, LtcSignal.of(order.settings)));
      }
    }
  }

  return {
    order: (order) => queue(() => carryOut(order)),
    endpoint: device.endpoint,
    unheard: device.unheard,
    moveOn: () => queue(device.moveOn),
    change,
    end: device.end,

    timecode(order) {
      if (order.ltc === 'stop') queue(() => stopTimecode(order.session));
      else change(() => changeTimecode(order));
    },
  };
}
