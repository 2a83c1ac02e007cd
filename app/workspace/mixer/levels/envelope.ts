import { evaluateCueGainEnvelope, keyframesOf } from '../../../morvane-core/sound/gain-envelope';
import type { ActiveCue } from '../../playback';
import { asPlayed, type Cue, getDurationSeconds } from '../../show-model';
import type { GainLine } from './gain-lines';
import { movingGains } from './moving-gains';

/**
 * The envelope of a cue that the page's own player plays. Native engines get it with the passes
 * through the file, and need nobody who follows it.
 */

/** A keyframe so near counts as passed: players tell their place in such steps. */
const PASSED_MS = 0.5;

export function followsEnvelope(active: ActiveCue): boolean {
  return active.player !== null && keyframesOf(asPlayed(active)).length > 0;
}

/** The gain of the cue's envelope from this second of its media on. */
export function envelopeLine(cue: Cue, seconds: number): GainLine {
  const duration = getDurationSeconds(cue);
  const next = keyframesOf(cue)
    .map(({ percent }) => ((percent / 100) * duration - seconds) * 1000)
    .find((inMs) => inMs > PASSED_MS);
  return {
    // Between keyframes the gain bends, so nobody may look far ahead.
    ms: 0,
    leftMs: next ?? Number.POSITIVE_INFINITY,
    gainIn: (ms) => evaluateCueGainEnvelope(cue, seconds + ms / 1000, duration).linearGain,
  };
}

/** Before the cue's first sound: it is to begin at the level that its envelope has there. */
export function prepareEnvelope(active: ActiveCue, seconds: number): void {
  const isFollowed = followsEnvelope(active);
  movingGains(active).envelope = isFollowed ? envelopeLine(asPlayed(active), seconds).gainIn(0) : 1;
}
