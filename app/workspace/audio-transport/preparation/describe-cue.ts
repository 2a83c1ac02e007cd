import type { Needs } from '../../services';
import { type Cue, getCueEditorRuntimeModel, getDurationSeconds } from '../../show-model';
import type { OutputStream } from '../engines/output-stream';
import {
  estimateDecodedBytes,
  getNativeAudioHybridPreparationPlan,
  getWantedSounds,
  MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES,
} from './preparation-plan';
import type { CueToPrepare } from './prepared-cues';
import { getCuesStartedBy, getStarter } from './window-candidates';

/** Says what is to be readied of a cue's sound, and how much of it. */
export interface CueDescriber {
  /** Null for one that can't play: GO tells what is wrong. */
  describe(cue: Cue): CueToPrepare | null;
  /** The cue starts with more than fits into memory, so that none of them is held whole. */
  isForcedBounded(cue: Cue): boolean;
}

export function createCueDescriber(
  services: Needs<'show' | 'playback' | 'media'>,
  stream: Pick<OutputStream, 'sampleRate'>,
): CueDescriber {
  function describe(cue: Cue): CueToPrepare | null {
    const plan = getNativeAudioHybridPreparationPlan(cue, stream.sampleRate, isForcedBounded(cue));
    const startSeconds = getCueEditorRuntimeModel(cue)?.inSeconds ?? 0;
    try {
      const sounds = getWantedSounds(cue, plan, startSeconds);
      return { key: JSON.stringify(sounds), cue, plan, ...sounds };
    } catch {
      return null;
    }
  }

  function isForcedBounded(cue: Cue): boolean {
    const together = getCuesStartedBy(getStarter(cue, services), services);
    // Nobody waits until lengths are known: those cues may be long.
    const seconds = together.map((one) => getDurationSeconds(one) || Number.POSITIVE_INFINITY);
    const sum = seconds.reduce((sum, one) => sum + one, 0);
    const bytes = estimateDecodedBytes(sum, stream.sampleRate);
    return together.length > 1 && bytes >= MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES;
  }

  return { describe, isForcedBounded };
}
