/** What the mixer writes of a voice for others to read at any time: a place for each number. */
export const report = {
  /** The next frame to be heard, counted from the load on. */
  position: 0,
  /** The first frame that is still held. */
  start: 1,
  /** The number of the last seek that was carried out. */
  seek: 2,
} as const;

export const REPORT_LENGTH = 3;
