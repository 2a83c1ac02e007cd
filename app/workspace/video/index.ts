import type { Needs } from '../services';

/** Pictures on the outputs. */
export type Video = {};

/** Not built yet. */
export function createVideo(_services: Needs<'bridge'>): Video {
  return {};
}
