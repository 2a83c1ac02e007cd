import { MOST_OUTPUTS } from '../mixer/rate';
import type { Endpoint } from '../sinks/output-devices';

/** The first device that comes, while there is none at all. Nobody knows how many outputs it will have. */
export const ANY_DEVICE: Endpoint = {
  id: '',
  name: 'No device',
  direction: 'output',
  isDefault: true,
  channels: MOST_OUTPUTS,
};

/** An empty id is the default output. */
export const findOutput = (outputs: readonly Endpoint[], id: string): Endpoint | undefined =>
  id
    ? outputs.find((output) => output.id === id)
    : (outputs.find(({ isDefault }) => isDefault) ?? outputs[0]);
