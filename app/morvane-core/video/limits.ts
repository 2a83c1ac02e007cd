/** What is kept of video outputs when they are stored; more would be lost without a word. */
export const VIDEO_LIMITS = {
  /** Of each output. */
  zones: 32,
  masks: 32,
  layers: 64,
  /** Of a mask that is drawn by hand. */
  points: 256,
  letters: 60,
  zonePixels: 16,
  maskPixels: 1,
} as const;
