/**
 * Where each number stands in a voice's report, which the mixer writes for others to read at any
 * time.
 */
export const inReport = {
  /** The next frame to be heard, by its number in the file. */
  frame: 0,
  /** The stretch of the passes that it stands in, and how often that was heard to its end. */
  stretch: 1,
  made: 2,
  /** How many stretches were heard to their end since the load. */
  turns: 3,
  /** 1 when the passes are through. */
  ended: 4,
  /** The number of the last order that was carried out. */
  order: 5,
} as const;

export const REPORT_LENGTH = 6;
