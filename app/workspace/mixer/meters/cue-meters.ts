import { clampSharedMixerLinearGain } from '../../../morvane-core/sound/levels';
import type { ActiveCue } from '../../playback';
import type { Needs } from '../../services';
import type { Cue } from '../../show-model';
import { getOutputGains } from '../levels/routes';
import type { PlayerGraphs, StereoGains } from '../outputs/player-graphs';

/** How loud the cue in the Mixer tab is, linear: its source, and each output. */
export interface CueLevels {
  source: number;
  outputs: readonly number[];
}

/** What a native engine sends to each output. */
export type MixLevels = readonly number[];

export const SILENCE: CueLevels = { source: 0, outputs: [] };

/**
 * Native engines only know the level of their whole mix. So the mix stands for a cue that runs by
 * itself, or that plays together with its group.
 */
export function levelsOfCue(
  cue: Cue,
  mix: MixLevels,
  { playback, transport, video, mixer }: Needs<'playback' | 'transport' | 'video' | 'mixer'>,
  graphs: PlayerGraphs,
): CueLevels {
  const active = playback.getActiveCue(cue);
  if (!active || !isHeard(active)) return SILENCE;
  if (transport.getVoice(active)) {
    const isInMix = (one: ActiveCue) => isHeard(one) && transport.getVoice(one) !== null;
    const standsForIt =
      active.parent !== null ||
      playback.activeCues().every((one) => one === active || !isInMix(one));
    return standsForIt ? { source: Math.max(0, ...mix), outputs: mix } : SILENCE;
  }
  const source = video.getLevel(active) ?? graphs.getSourceLevel(active);
  const level = clampSharedMixerLinearGain(mixer.getSourceGain(active) * mixer.master.gain);
  return throughOutputs(cue, { left: source.left * level, right: source.right * level });
}

function throughOutputs(cue: Cue, { left, right }: StereoGains): CueLevels {
  const gains = getOutputGains(cue);
  const count = Math.max(gains.left.length, gains.right.length);
  return {
    source: Math.max(left, right),
    outputs: Array.from({ length: count }, (_, at) =>
      Math.max(left * (gains.left[at] ?? 0), right * (gains.right[at] ?? 0)),
    ),
  };
}

function isHeard({ phase, pausedAt }: ActiveCue): boolean {
  return phase === 'playing' && pausedAt === null;
}
