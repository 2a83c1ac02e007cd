import { PASS_RATE } from '../../morvane-core/sound/passes';
import type { Needs } from '../services';
import { type Cue, getSoundEndSeconds } from '../show-model';

/** Tells the operator what of a cue won't be heard though it plays. */

/** Its file held only so many frames. `why` counts when more was to come. */
export function tellEarlyEnd(
  { log }: Needs<'log'>,
  cue: Cue,
  frames: number,
  why = 'its file breaks off.',
): void {
  if (getSoundEndSeconds(cue) - frames / PASS_RATE > 1) {
    log(`Cue ${cue.number} ends early: ${why}`);
  }
}

/** The cue is sent to outputs that its device doesn't have. */
export function tellMissingOutputs(
  { log, mixer }: Needs<'log' | 'mixer'>,
  cue: Cue,
  device: { name: string; outputs: number },
): void {
  const last = mixer.getLastOutput(cue);
  if (last <= device.outputs) return;
  log(
    `Cue ${cue.number}: output ${last} doesn't exist, since "${device.name}" has ${device.outputs}.`,
  );
}
