import type { Needs } from '../services';

/** Brings sound to the devices. */
export type Transport = {};

/** Not built yet. */
export function createTransport(_services: Needs<'bridge'>): Transport {
  return {};
}
