import type { TimecodeRate } from '../../../morvane-core/control/timecode';

/** How far the cues that listen to running timecode have been looked after. */
export interface TimecodePass {
  previousFrame: number;
}

const LONGEST_STEP_SECONDS = 1.25;

/**
 * Moves the pass to where the timecode is now, and returns the frames that it came over. A longer
 * step than that of a busy page is none: the machine has slept, and what lay there is over.
 */
export function movePass(
  pass: TimecodePass,
  frame: number,
  { actualFps }: Pick<TimecodeRate, 'actualFps'>,
): number[] {
  const from = pass.previousFrame;
  const step = Math.max(0, frame - from);
  pass.previousFrame = frame;
  if (step > Math.ceil(actualFps * LONGEST_STEP_SECONDS)) return [];
  return Array.from({ length: step }, (_, i) => from + 1 + i);
}
