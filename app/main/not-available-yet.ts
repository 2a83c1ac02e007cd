import type { Channel, Handlers } from '../bridge/operations';

/** Answers a family of requests until its area is built. */
export function notAvailableYet<C extends Channel>(
  family: Record<string, { channel: C; failed(error: string): unknown }>,
  error = 'Not available yet.',
): Pick<Handlers, C> {
  const handlers = Object.values(family).map(({ channel, failed }) => [
    channel,
    () => failed(error),
  ]);
  return Object.fromEntries(handlers);
}
