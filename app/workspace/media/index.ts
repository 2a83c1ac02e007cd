import type { Needs } from '../services';

/** What is known of the cues' files. */
export type Media = {};

/** Not built yet. */
export function createMedia(_services: Needs<'bridge'>): Media {
  return {};
}
