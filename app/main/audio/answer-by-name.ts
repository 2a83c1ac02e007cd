import type { Channel, Handlers } from '../../bridge/operations';

type Operation = (...sent: unknown[]) => unknown;

/** Answers each request of a family with the operation of its name. */
export function answerByName<Name extends string, C extends Channel>(
  family: Record<Name, { channel: C }>,
  operations: Record<Name, Operation>,
): Pick<Handlers, C> {
  const handlers = (Object.keys(family) as Name[]).map((name) => [
    family[name].channel,
    (_from: unknown, ...sent: unknown[]) => operations[name](...sent),
  ]);
  return Object.fromEntries(handlers);
}
