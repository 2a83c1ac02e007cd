import type { TimecodeRate } from '../../../morvane-core/control/timecode';

/** Up to which frame of running timecode the cues that wait for it have had their turn. */
export interface TimecodePass {
  previousFrame: number;
}

const LONGEST_STEP_SECONDS = 1.25;

/**
 * Moves the pass to where the timecode is now, and returns the frames that it came over. There are
 * none when the step is longer than any that a busy page makes: then the machine has slept, and the
 * cues on those frames are over.
 */
export function movePass(
  pass: TimecodePass,
  frame: number,
  { actualFps }: Pick<TimecodeRate, 'actualFps'>,
): number[] {
  const from = pass.previousFrame;
  const step = Math.max(0, frame - from);
  // Timecode goes back a little when its song has stood still. Nothing starts twice by that.
  pass.previousFrame = Math.max(from, frame);
  if (step > Math.ceil(actualFps * LONGEST_STEP_SECONDS)) return [];
  return Array.from({ length: step }, (_, i) => from + 1 + i);
}
