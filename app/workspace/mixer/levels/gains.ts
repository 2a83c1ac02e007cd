import { clampSharedMixerLinearGain, dbToLinear } from '../../../morvane-core/sound/levels';
import { type Cue, runtimeGains } from '../../show-model';
import {
  atLevel,
  getCueOutputAssignment,
  getOutputGains,
  getOutputTrim,
  type OutputGains,
} from './routes';

/** What a cue's sound is multiplied by, from its source to the outputs. */

export interface Levels {
  /** The cue's own level, in dB. */
  sourceDb: number;
  /** The master level, as a linear gain. */
  master: number;
}

/** The gains of a voice into each output of a native engine. */
export function getVoiceOutputGains(cue: Cue, levels: Levels): OutputGains {
  const group = dbToLinear(cue.mixerGroupDb ?? cue.groupMixerDb ?? 0);
  return atLevel(getOutputGains(cue), levelOf(cue, levels) * group);
}

/** The gains of the two sides of a stereo device, where the page itself plays the cue. */
export function getCueStereoRoutingGains(
  cue: Cue,
  levels: Levels,
): { left: number; right: number } {
  const level = levelOf(cue, levels);
  const { left, right } = getCueOutputAssignment(cue);
  return {
    left: clampSharedMixerLinearGain(level * getOutputTrim(cue, left)),
    right: clampSharedMixerLinearGain(level * getOutputTrim(cue, right)),
  };
}

function levelOf(cue: Cue, { sourceDb, master }: Levels): number {
  const { transportFade, duck, envelope } = runtimeGains(cue);
  return dbToLinear(sourceDb) * transportFade * duck * envelope * master;
}
