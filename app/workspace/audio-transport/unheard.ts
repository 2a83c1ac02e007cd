import { PASS_RATE } from '../../morvane-core/sound/passes';
import type { Needs } from '../services';
import { type Cue, getSoundEndSeconds } from '../show-model';

/** Tells the operator what of a cue won't be heard though it plays. */

/**
 * The cue's sound breaks off after so many frames: its file ends there, or can't be read further
 * for the reason `why`.
 */
export function tellEarlyEnd({ log }: Needs<'log'>, cue: Cue, frames: number, why?: string): void {
  // A film is as long as its picture, and its sound may well be shorter.
  const isFilm = cue.type === 'Video' || cue.mvmedia?.video?.present;
  if ((isFilm && !why) || getSoundEndSeconds(cue) - frames / PASS_RATE <= 1) return;
  log(`Cue ${cue.number} ends early: ${why ?? 'its file breaks off.'}`);
}

/** The cue is sent to an output that the device on which it plays doesn't have. */
export function tellMissingOutput(
  { log, mixer }: Needs<'log' | 'mixer'>,
  cue: Cue,
  device: { name: string; outputs: number },
): void {
  const missing = mixer.getMissingOutput(cue, device);
  if (missing) log(`Cue ${cue.number}: ${missing}`);
}
