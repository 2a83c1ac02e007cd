import type { Needs } from '../services';

/** Leads into the workspace and out of it. */
export type Startup = {};

/** Not built yet. */
export function createStartup(_services: Needs<'bridge'>): Startup {
  return {};
}
