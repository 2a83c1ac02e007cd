import type { WebSocket } from 'ws';
import type { PageDoor, Ticket } from '../../../../bridge/page-door';
import {
  BLOCK,
  FIRST_LEAD,
  type FromSoundOutput,
  type SoundDevice,
  type ToSoundOutput,
} from '../../../../morvane-core/sound-output';
import { findSystemDefault } from './default-output';
import { type Endpoint, endpointId, type OutputDevices, type SoundSource } from './output-devices';

export interface PageDevices extends OutputDevices {
  /** Awaits a new page, which has to connect with this. */
  expectPage(): Ticket['admission'];
}

interface OpenDevice {
  endpoint: Endpoint;
  source: SoundSource;
  running: boolean;
}

/**
 * From so many on, two blocks are made at once. Waking up for a block costs as much as mixing a
 * hundred voices; the price is that the next change is heard 5 ms later on average.
 */
const MANY_VOICES = 16;

/**
 * The machine's devices, played by a hidden page of the browser. When the page has died, the next
 * one goes on with what was open.
 */
export function createPageDevices(
  door: PageDoor,
  {
    onEndpoints,
    onPageLost,
  }: { onEndpoints(endpoints: readonly Endpoint[]): void; onPageLost(): void },
): PageDevices {
  let page: WebSocket | undefined;
  let ticket: Ticket | undefined;
  let open: OpenDevice | undefined;
  let starts = 0;
  let lead = FIRST_LEAD;
  let gaps = 0;
  let block = Buffer.alloc(0);
  let answered: ((failure?: string) => void) | undefined;
  let endpoints: readonly Endpoint[] = [];
  let known = () => {};
  const whenKnown = new Promise<void>((resolve) => {
    known = resolve;
  });

  /** Resolves when the page has done it. Without a page the next one does it. */
  function ask(order: ToSoundOutput): Promise<void> {
    if (!page) return Promise.resolve();
    page.send(JSON.stringify(order));
    return new Promise((resolve, reject) => {
      answered = (failure) => (failure === undefined ? resolve() : reject(new Error(failure)));
    });
  }
  const tell = (order: ToSoundOutput) => page?.send(JSON.stringify(order));

  const openOnPage = ({ endpoint }: OpenDevice) =>
    ask({ do: 'open', deviceId: deviceIdOf(endpoint) });
  function startOnPage(): Promise<void> {
    starts += 1;
    return ask({ do: 'start', number: starts });
  }

  async function takeDevices(devices: readonly SoundDevice[]): Promise<void> {
    endpoints = await toEndpoints(devices);
    known();
    onEndpoints(endpoints);
    const gone = open && !endpoints.some(({ id }) => id === open?.endpoint.id);
    if (gone) open?.source.lost(`${open.endpoint.name} is no longer connected.`);
  }

  function hear(message: FromSoundOutput): void {
    if ('devices' in message) {
      takeDevices(message.devices);
    } else if ('late' in message) {
      if (message.late) gaps += 1;
      lead = message.lead;
    } else {
      answered?.('failed' in message ? message.failed : undefined);
      answered = undefined;
    }
  }

  /** The page wants more for the device. */
  function deliver(start: number): void {
    if (!open?.running || start !== starts) return;
    const frames = open.source.voices() < MANY_VOICES ? BLOCK : 2 * BLOCK;
    const { channels } = open.endpoint;
    // The last one serves again, unless the socket still needs it.
    if (block.length !== 4 * frames * channels || page?.bufferedAmount) {
      block = Buffer.alloc(4 * frames * channels);
    }
    open.source.render(new Float32Array(block.buffer), channels);
    page?.send(block);
  }

  async function enter(connected: WebSocket): Promise<void> {
    page = connected;
    connected.on('message', (data: Buffer, isBinary) => {
      if (isBinary) deliver(data.readUInt32LE(0));
      else hear(JSON.parse(data.toString()));
    });
    // A broken socket closes by itself.
    connected.on('error', () => {});
    connected.on('close', () => {
      if (page !== connected) return;
      page = undefined;
      answered?.('The audio output has stopped working. It is being started again.');
      onPageLost();
    });
    if (!open) return;
    const { source } = open;
    try {
      await openOnPage(open);
      if (open.running) await startOnPage();
    } catch (error) {
      source.lost(error instanceof Error ? error.message : String(error));
    }
  }

  return {
    async endpoints() {
      await whenKnown;
      return endpoints;
    },

    async open(endpoint, source) {
      const opened: OpenDevice = { endpoint, source, running: false };
      await openOnPage(opened);
      open = opened;
      return {
        get lead() {
          return lead;
        },
        get gaps() {
          return gaps;
        },
        async start() {
          opened.running = true;
          await startOnPage();
        },
        stop() {
          if (opened.running) tell({ do: 'stop' });
          opened.running = false;
        },
        close() {
          if (open !== opened) return;
          open = undefined;
          tell({ do: 'close' });
        },
      };
    },

    expectPage() {
      ticket?.revoke();
      ticket = door.admit(enter);
      return ticket.admission;
    },
  };
}

async function toEndpoints(devices: readonly SoundDevice[]): Promise<Endpoint[]> {
  const outputs = devices.filter(({ kind }) => kind === 'audiooutput');
  const flagged = outputs.some(({ isDefault }) => isDefault);
  const standard = flagged ? undefined : outputs[await findSystemDefault(outputs.length)];
  return devices.map((device) => {
    const direction = device.kind === 'audiooutput' ? 'output' : 'input';
    return {
      id: endpointId(direction, device.id),
      name: device.label,
      direction,
      isDefault: device.isDefault || device === standard,
      channels: device.channels,
    };
  });
}

const deviceIdOf = ({ id }: Endpoint) => id.slice(id.lastIndexOf('{') + 1, -1);
