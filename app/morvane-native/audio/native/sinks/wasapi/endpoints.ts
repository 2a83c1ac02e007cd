/*
 * Lists the sound devices of Windows by going down its objects: the enumerator gives a collection
 * for each direction, the collection its devices, and a device its id and properties. `use` hands
 * each object to a callback, and plain values are all that comes out of listEndpoints.
 */
import type { Pointer } from '../../../../../win32/library';
import { use } from '../../../../../win32/objects';
import type { Endpoint } from '../output-devices';
import { device, deviceCollection, deviceEnumerator, properties, readProperty } from './objects';
import { type Layout, readLayout } from './sample-format';

const FLOWS = { output: 0, input: 1 };
const ACTIVE = 1;
/** Of the default devices that Windows keeps, the one that browsers take, too. */
const CONSOLE = 0;
const TO_READ = 0;

/** All devices that are plugged in and switched on. */
export function listEndpoints(): Endpoint[] {
  return use(deviceEnumerator.create(), (enumerator) => [
    ...listDirection(enumerator, 'output'),
    ...listDirection(enumerator, 'input'),
  ]);
}

function listDirection(enumerator: Pointer, direction: Endpoint['direction']): Endpoint[] {
  const flow = FLOWS[direction];
  // Asked once for each direction, so that all its devices are compared with the same id.
  const defaultId = findDefault(enumerator, flow);
  return use(deviceEnumerator.EnumAudioEndpoints(enumerator, flow, ACTIVE), (found) =>
    Array.from({ length: deviceCollection.GetCount(found) }, (_, index) =>
      use(deviceCollection.Item(found, index), (one) => {
        const id = device.GetId(one);
        const { channels } = layoutOf(one);
        return { id, name: nameOf(one) ?? id, direction, isDefault: id === defaultId, channels };
      }),
    ),
  );
}

/** Null when there is no device. */
function findDefault(enumerator: Pointer, flow: number): string | null {
  try {
    return use(deviceEnumerator.GetDefaultAudioEndpoint(enumerator, flow, CONSOLE), device.GetId);
  } catch {
    // Windows refuses the question when there is no default. Null equals no id, so then no device
    // is marked.
    return null;
  }
}

function nameOf(one: Pointer): string | null {
  const name = propertyOf(one, properties.friendlyName);
  return typeof name === 'string' ? name : null;
}

export function layoutOf(one: Pointer): Layout {
  const format = propertyOf(one, properties.deviceFormat);
  // Without a readable format a device counts as stereo with unnamed loudspeakers, and openStream
  // opens it so.
  return format instanceof Uint8Array ? readLayout(format) : { channels: 2, speakers: 0 };
}

const propertyOf = (one: Pointer, key: Uint8Array) =>
  use(device.OpenPropertyStore(one, TO_READ), (store) => readProperty(store, key));
