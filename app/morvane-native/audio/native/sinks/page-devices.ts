import type { WebSocket } from 'ws';
import type { PageDoor, Ticket } from '../../../../bridge/page-door';
import { createGate } from '../../../../morvane-core/gate';
import {
  BLOCK,
  FIRST_LEAD,
  type FromSoundOutput,
  type SoundDevice,
  type ToSoundOutput,
} from '../../../../morvane-core/sound/sound-output';
import { findSystemDefault } from './default-output';
import {
  deviceIdOf,
  type Endpoint,
  endpointId,
  type OutputDevices,
  type SoundSource,
} from './output-devices';
import { createSoundWatch } from './sound-watch';

interface PageDevices extends OutputDevices {
  /** Lets a new page connect, with what is returned. */
  expectPage(): Ticket['admission'];
}

interface OpenDevice {
  endpoint: Endpoint;
  source: SoundSource;
  running: boolean;
}

/**
 * With so many voices, two blocks are mixed at once. Waking up for a block costs as much as mixing
 * a hundred voices; the price is that the next change is heard 5 ms later on average.
 */
const MANY_VOICES = 16;

/** The page has to be there, and to answer, within this time. */
const LONGEST_WAIT_MS = 10_000;
/**
 * The browser keeps a device's stream for 5 s after its use. When the device was unplugged, the sound
 * server has led that stream elsewhere by then, so the device is only used again without it.
 */
const STREAM_KEPT_MS = 7000;
const STOPPED = 'The audio output has stopped working. It is being started again.';

interface PageDevicesNeeds {
  door: PageDoor;
  onEndpoints(endpoints: readonly Endpoint[]): void;
  /** Its socket has broken: the page is of no use any more. */
  onPageLost(): void;
}

/** The machine's devices, played by a hidden page of the browser. */
export function createPageDevices({
  door,
  onEndpoints,
  onPageLost,
}: PageDevicesNeeds): PageDevices {
  let page: WebSocket | undefined;
  let ticket: Ticket | undefined;
  let open: OpenDevice | undefined;
  let starts = 0;
  let lead = FIRST_LEAD;
  let gaps = 0;
  let block = Buffer.alloc(0);
  let answered: ((failure?: string) => void) | undefined;
  let endpoints: readonly Endpoint[] = [];
  let listed: readonly SoundDevice[] = [];
  /** The ids of endpoints that were unplugged while they played, until they can be used again. */
  const unplugged = new Set<string>();
  const devicesKnown = createGate();
  let pageEntered = createGate();
  const tell = (order: ToSoundOutput) => page?.send(JSON.stringify(order));
  const watchSound = createSoundWatch();

  /** Resolves when the page has done it. */
  async function ask(order: ToSoundOutput): Promise<void> {
    await inTime(pageEntered.opened);
    tell(order);
    const answer = new Promise<void>((resolve, reject) => {
      answered = (failure) => (failure === undefined ? resolve() : reject(new Error(failure)));
    });
    await inTime(answer);
  }

  function inTime(doing: Promise<void>): Promise<void> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        page?.terminate();
        reject(new Error(STOPPED));
      }, LONGEST_WAIT_MS);
      doing.then(resolve, reject).finally(() => clearTimeout(timer));
    });
  }

  async function takeDevices(devices: readonly SoundDevice[]): Promise<void> {
    listed = devices;
    endpoints = (await toEndpoints(devices)).filter(({ id }) => !unplugged.has(id));
    devicesKnown.open();
    onEndpoints(endpoints);
    if (!open || endpoints.some(({ id }) => id === open?.endpoint.id)) return;
    const { id, name } = open.endpoint;
    unplugged.add(id);
    setTimeout(() => {
      unplugged.delete(id);
      takeDevices(listed);
    }, STREAM_KEPT_MS).unref();
    open.source.lost(`${name} is no longer connected.`);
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

  /** The page asks for the device's next block. */
  function deliver(start: number): void {
    if (!open?.running || start !== starts) return;
    const frames = open.source.voices() < MANY_VOICES ? BLOCK : 2 * BLOCK;
    const { channels } = open.endpoint;
    // The last buffer serves again, unless the socket still needs it.
    if (block.length !== 4 * frames * channels || page?.bufferedAmount) {
      block = Buffer.alloc(4 * frames * channels);
    }
    open.source.render(new Float32Array(block.buffer), channels);
    page?.send(block);
    if (watchSound(frames, open.source.voices()) === 'silence') tell({ do: 'shorten-lead' });
  }

  function enter(connected: WebSocket): void {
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
      pageEntered = createGate();
      answered?.(STOPPED);
      open?.source.lost(STOPPED);
      onPageLost();
    });
    pageEntered.open();
  }

  return {
    async endpoints() {
      await devicesKnown.opened;
      return endpoints;
    },

    async open(endpoint, source) {
      await ask({ do: 'open', deviceId: deviceIdOf(endpoint), channels: endpoint.channels });
      const opened: OpenDevice = { endpoint, source, running: false };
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
          starts += 1;
          await ask({ do: 'start', number: starts });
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
