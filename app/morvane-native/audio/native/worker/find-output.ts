import type { Clock } from '../../../../morvane-core/clock';
import { MOST_OUTPUTS } from '../mixer/rate';
import type { Endpoint, OutputDevices } from '../sinks/output-devices';

/** Whoever asks for a device waits for 2 s at most. */
const LONGEST_LISTING_MS = 500;

/** The first device that comes, while there is none at all. Nobody knows how many outputs it will have. */
export const ANY_DEVICE: Endpoint = {
  id: '',
  name: 'No device',
  direction: 'output',
  isDefault: true,
  channels: MOST_OUTPUTS,
};

/** There are none while the system doesn't tell, like a sound server that is only just starting. */
export async function listOutputs(
  devices: Pick<OutputDevices, 'endpoints'>,
  clock: Pick<Clock, 'after'>,
): Promise<Endpoint[]> {
  let stopWaiting = () => {};
  const nothing = new Promise<Endpoint[]>((resolve) => {
    stopWaiting = clock.after(LONGEST_LISTING_MS, () => resolve([]));
  });
  const endpoints = await Promise.race([devices.endpoints(), nothing]);
  stopWaiting();
  return endpoints.filter(({ direction }) => direction === 'output');
}

/** An empty id is the default output. */
export const findOutput = (outputs: readonly Endpoint[], id: string): Endpoint | undefined =>
  id
    ? outputs.find((output) => output.id === id)
    : (outputs.find(({ isDefault }) => isDefault) ?? outputs[0]);
