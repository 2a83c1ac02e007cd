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

/** Linear gains. */
export interface Levels {
  /** As `SourceLevel` has it. */
  source: number;
  master: number;
}

/** The gains of a voice into each output of a native engine. */
export function getVoiceOutputGains(cue: Cue, levels: Levels): OutputGains {
  return atLevel(getOutputGains(cue), levelOf(cue, levels) * storedGroupGain(cue));
}

/** The gain into the output that hears most of the cue, whatever moves its level while it runs. */
export function getLoudestGain(cue: Cue, levels: Levels): number {
  const { left, right } = atLevel(
    getOutputGains(cue),
    levels.source * levels.master * storedGroupGain(cue),
  );
  return Math.max(0, ...left, ...right);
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

function levelOf(cue: Cue, { source, master }: Levels): number {
  const { transportFade, duck, envelope } = runtimeGains(cue);
  return source * transportFade * duck * envelope * master;
}

/** Older shows have it. Nothing in the workspace changes it. */
function storedGroupGain({ mixerGroupDb, groupMixerDb }: Cue): number {
  return dbToLinear(mixerGroupDb ?? groupMixerDb ?? 0);
}
