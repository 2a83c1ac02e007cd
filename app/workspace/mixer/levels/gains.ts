import { clampSharedMixerLinearGain, dbToLinear } from '../../../morvane-core/sound/levels';
import type { Cue } from '../../show-model';
import {
  atLevel,
  getCueOutputAssignment,
  getOutputGains,
  getOutputTrim,
  type OutputGains,
} from './routes';

/**
 * What a cue's sound is multiplied by on its way to the outputs. `level` is the linear gain of all
 * that counts for each of them.
 */

/** The gains of a voice into each output of a native engine. */
export function getVoiceOutputGains(cue: Cue, level: number): OutputGains {
  return atLevel(getOutputGains(cue), level * storedGroupGain(cue));
}

/** The gain into the output that hears most of the cue. */
export function getLoudestGain(cue: Cue, level: number): number {
  const { left, right } = getVoiceOutputGains(cue, level);
  return Math.max(0, ...left, ...right);
}

/** The gains of the two sides of a stereo device, where the page itself plays the cue. */
export function getCueStereoRoutingGains(cue: Cue, level: number): { left: number; right: number } {
  const { left, right } = getCueOutputAssignment(cue);
  return {
    left: clampSharedMixerLinearGain(level * getOutputTrim(cue, left)),
    right: clampSharedMixerLinearGain(level * getOutputTrim(cue, right)),
  };
}

/** A gain that older shows have. Nothing in the workspace changes it. */
function storedGroupGain({ mixerGroupDb, groupMixerDb }: Cue): number {
  return dbToLinear(mixerGroupDb ?? groupMixerDb ?? 0);
}
