import { errorText } from '../../../../../morvane-core/error-text';
import { type Pointer, Refusal } from '../../../../../win32/library';
import { ANY_CONTEXT, getInterface, release, use } from '../../../../../win32/objects';
import { SAMPLE_RATE } from '../../mixer/rate';
import { LONGEST_AHEAD } from '../mix-ahead';
import type { Endpoint } from '../output-devices';
import { layoutOf } from './endpoints';
import { refusals, windows } from './library';
import { audioClient, audioSessionControl, device, deviceEnumerator, services } from './objects';
import { mixerFormat } from './sample-format';

/** A device that is open for the mixer's samples, beside whoever else plays on it. */
export interface Stream {
  client: Pointer;
  /** Where the sound is written. */
  buffer: Pointer;
  /** So many frames fit into it. */
  size: number;
  channels: number;
  /** Is set whenever the device has taken some. */
  tookSome: Pointer;
}

const SHARED = 0;
const BUFFER_LENGTH = Math.ceil((10_000_000 * LONGEST_AHEAD) / SAMPLE_RATE);
const TELL_BY_EVENT = 0x0004_0000;
/** Where the device runs at another rate, Windows converts, and does it well. */
const CONVERT = 0x8000_0000 + 0x0800_0000;

/** Throws a text for the operator. */
export function openStream({ id, name }: Endpoint): Stream {
  try {
    return use(deviceEnumerator.create(), (enumerator) =>
      use(deviceEnumerator.GetDevice(enumerator, id), openOn),
    );
  } catch (error) {
    throw error instanceof Refusal ? new Error(explain(name, error)) : error;
  }
}

function openOn(one: Pointer): Stream {
  const layout = layoutOf(one);
  const client = device.Activate(one, services.audioClient, ANY_CONTEXT, null);
  const tookSome = windows.CreateEventW(null, 0, 0, null);
  try {
    const flags = TELL_BY_EVENT + CONVERT;
    audioClient.Initialize(client, SHARED, flags, BUFFER_LENGTH, 0, mixerFormat(layout), null);
    audioClient.SetEventHandle(client, tookSome);
    stayLoudDuringCalls(client);
    const buffer = audioClient.GetService(client, services.audioRenderClient);
    const size = audioClient.GetBufferSize(client);
    return { client, buffer, size, channels: layout.channels, tookSome };
  } catch (error) {
    release(client);
    windows.CloseHandle(tookSome);
    throw error;
  }
}

/** When a call opens on this machine, Windows lowers whoever hasn't refused it by 80 %. */
function stayLoudDuringCalls(client: Pointer): void {
  try {
    use(audioClient.GetService(client, services.audioSessionControl), (session) =>
      use(getInterface(session, audioSessionControl.id), (control) =>
        audioSessionControl.SetDuckingPreference(control, 1),
      ),
    );
  } catch (error) {
    console.warn(`[audio] A call on this machine may lower the sound: ${errorText(error)}`);
  }
}

export function closeStream({ client, buffer, tookSome }: Stream): void {
  release(buffer);
  release(client);
  windows.CloseHandle(tookSome);
}

/** A stream that has ended doesn't tell the reason. One that is opened in its place does. */
export function whyLost(endpoint: Endpoint): string {
  try {
    closeStream(openStream(endpoint));
    return `${endpoint.name} has stopped playing.`;
  } catch (error) {
    return errorText(error);
  }
}

const GONE = [refusals.notFound, refusals.deviceInvalidated, refusals.endpointCreateFailed];

function explain(name: string, { code, message }: Refusal): string {
  if (code === refusals.deviceInUse) return `Another program uses ${name} alone.`;
  if (GONE.includes(code)) return `${name} is no longer connected.`;
  return `${name} can't be opened: ${message}`;
}
