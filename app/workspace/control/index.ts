import type { Needs } from '../services';

/** Keys, MIDI, OSC, timecode and the clock. */
export type Control = {};

/** Not built yet. */
export function createControl(_services: Needs<'bridge'>): Control {
  return {};
}
