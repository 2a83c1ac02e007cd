import { openPageDoor } from '../../../../bridge/page-door';
import type { Clock } from '../../../../morvane-core/clock';
import { createCaptureDevice } from '../sinks/capture-device';
import type { Endpoint, OutputDevices } from '../sinks/output-devices';
import { createPageDevices } from '../sinks/page-devices';
import { findShortRoad } from '../sinks/short-road';
import type { Report, WorkerStart } from './messages';

/** What the sound page sends is small. Sound itself only goes the other way. */
const LARGEST_MESSAGE = 1024 * 1024;

export interface FoundDevices {
  devices: OutputDevices;
  /** The sound page has gone. Where it is needed, a new one is asked for. */
  pageGone(): void;
}

interface FindDevicesNeeds extends Pick<WorkerStart, 'capture' | 'throughPage'> {
  clock: Clock;
  tell(report: Report): void;
  /** Other devices have taken the place of all that there were. */
  onReplaced(): void;
}

/**
 * The devices that the mixer plays on. Where it can't reach them itself, a hidden page of the browser
 * plays; but once the system's sound server answers, that does.
 */
export async function findDevices({
  clock,
  capture,
  throughPage,
  tell,
  onReplaced,
}: FindDevicesNeeds): Promise<FoundDevices> {
  const tellEndpoints = (endpoints: readonly Endpoint[]) => tell({ endpoints });
  if (capture) {
    const devices = createCaptureDevice(clock, capture);
    tellEndpoints(await devices.endpoints());
    return { devices, pageGone() {} };
  }
  let server: OutputDevices | null = null;
  if (!throughPage) {
    const onServerBack = () => tell({ serverBack: true });
    server = await findShortRoad(process.platform, {
      clock,
      onEndpoints: tellEndpoints,
      onServerBack,
      onServerLate(devices) {
        server = devices;
        tell({ pageLost: true });
        tell({ devicesKnown: true });
        onServerBack();
        onReplaced();
      },
    });
    if (server) return { devices: server, pageGone() {} };
  }

  const page = createPageDevices({
    door: await openPageDoor(LARGEST_MESSAGE),
    onEndpoints(endpoints) {
      if (server) tell({ pageLost: true });
      else tellEndpoints(endpoints);
    },
    onPageLost: () => tell({ pageLost: true }),
  });
  function expectPage(): void {
    if (!server) tell({ openPage: page.expectPage() });
  }
  expectPage();
  return {
    devices: {
      endpoints: () => (server ?? page).endpoints(),
      open: (...how) => (server ?? page).open(...how),
    },
    pageGone: expectPage,
  };
}
