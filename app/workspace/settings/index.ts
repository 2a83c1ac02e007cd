import type { Needs } from '../services';

/** What the operator has set, as it applies now. */
export type Settings = {};

/** Not built yet. */
export function createSettings(_services: Needs<'bridge'>): Settings {
  return {};
}
