import type { Endpoint } from '../sinks/output-devices';

/** An empty id is the default output. Throws when there is none, in words for the operator. */
export function findEndpoint(endpoints: readonly Endpoint[], id: string): Endpoint {
  const outputs = endpoints.filter(({ direction }) => direction === 'output');
  const endpoint = id
    ? outputs.find((output) => output.id === id)
    : (outputs.find(({ isDefault }) => isDefault) ?? outputs[0]);
  if (endpoint) return endpoint;
  throw new Error(
    outputs.length === 0
      ? 'No audio output device found.'
      : 'The selected audio output is not connected.',
  );
}
