import { createHash } from 'node:crypto';
import type { AsioDriverRequest, AsioProbe } from '../../bridge/requests/asio';
import type { AsioDriver } from '../../bridge/requests/audio-devices';
import type { AudioEngine } from './native/engine/audio-engine';
import { framesOf, SAMPLE_RATE } from './native/mixer/rate';
import type { Endpoint } from './native/sinks/output-devices';
import { ANY_DEVICE } from './native/worker/find-output';

export interface Driver extends AsioDriver {
  endpoint: Endpoint;
}

/** What the default driver is while there is none. */
const AWAITED: Driver = {
  driverIndex: 0,
  name: '',
  clsid: '',
  path: '',
  status: 'available',
  endpoint: ANY_DEVICE,
};

/** The outputs as drivers. Those of the same name are numbered, since names choose them. */
export function driversOf(endpoints: readonly Endpoint[]): Driver[] {
  const outputs = endpoints.filter(({ direction }) => direction === 'output');
  return outputs.map((endpoint, driverIndex) => {
    const earlier = outputs.slice(0, driverIndex).filter(({ name }) => name === endpoint.name);
    return {
      driverIndex,
      name: earlier.length > 0 ? `${endpoint.name} (${earlier.length + 1})` : endpoint.name,
      clsid: classId(endpoint.id),
      path: '',
      status: 'available',
      endpoint,
    };
  });
}

/** The driver that the request names, the default one when it names none, or what is wrong. */
export function findDriver(
  drivers: readonly Driver[],
  { name, clsid, driverIndex }: AsioDriverRequest,
): Driver | string {
  const wanted = (name ?? '').trim();
  if (drivers.length === 0 && !wanted && !clsid) return AWAITED;
  // The numbers of equal names change when such a device is plugged in again. Its class id stays.
  const isMeant = ({ clsid: id, endpoint }: Driver) =>
    id === clsid && wanted.startsWith(endpoint.name);
  const found = wanted
    ? (drivers.find(isMeant) ?? drivers.find((driver) => driver.name === wanted))
    : clsid
      ? drivers.find((driver) => driver.clsid === clsid)
      : (drivers.find((driver) => driver.driverIndex === driverIndex) ??
        drivers.find(({ endpoint }) => endpoint.isDefault) ??
        drivers[0]);
  return found ?? `The ASIO driver "${wanted || clsid}" is not there.`;
}

/** The driver that is meant, also one that has gone and for which the stream waits. */
export function findDriverOf(
  { endpoints, stream }: Pick<AudioEngine, 'endpoints' | 'stream'>,
  request: AsioDriverRequest,
): Driver | string {
  const found = findDriver(driversOf(endpoints()), request);
  if (typeof found !== 'string') return found;
  const before = findDriver(driversOf(stream.had()), request);
  return typeof before === 'string' ? found : before;
}

export function probeOf({ name, driverIndex, clsid, endpoint }: Driver): AsioProbe {
  const bufferSize = framesOf(10);
  return {
    ok: true,
    status: 'driver_probe_ok',
    driverName: name,
    driverIndex,
    clsid,
    deviceId: endpoint.id,
    outputCount: endpoint.channels,
    inputCount: 0,
    outputs: Array.from({ length: endpoint.channels }, (_, index) => ({
      index,
      name: `Output ${index + 1}`,
    })),
    sampleRate: SAMPLE_RATE,
    bufferPreferred: bufferSize,
    bufferSize,
  };
}

/** In the form of a class id, and unlike every endpoint's id. */
function classId(endpointId: string): string {
  const digits = createHash('sha256').update(endpointId).digest('hex').toUpperCase();
  const groups = [8, 12, 16, 20, 32].map((end, i, ends) => digits.slice(ends[i - 1] ?? 0, end));
  return `{${groups.join('-')}}`;
}
