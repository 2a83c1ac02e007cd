import type { Needs } from '../../services';
import { type Cue, getCueEditorRuntimeModel, getDurationSeconds } from '../../show-model';
import type { OutputStream } from '../engines/output-stream';
import type { WantedCue } from './held-cues';
import { getCuesStartedBy, getStarter } from './next-sounds';
import {
  estimateDecodedBytes,
  getNativeAudioHybridPreparationPlan,
  getWantedSounds,
  MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES,
} from './whole-or-pieces';

/** Says what is to be readied of a cue's sound, and how much of it. */
export interface CueDescriber {
  /** Null for a cue that can't play: GO tells what is wrong. */
  describe(cue: Cue): WantedCue | null;
  /**
   * Whether the cue starts with others whose sounds don't fit into memory together: none is held
   * whole.
   */
  isForcedBounded(cue: Cue): boolean;
}

export function createCueDescriber(
  services: Needs<'show' | 'playback' | 'media'>,
  stream: Pick<OutputStream, 'sampleRate'>,
): CueDescriber {
  function describe(cue: Cue): WantedCue | null {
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
    // Nobody waits until all lengths are known: a cue without one may be long.
    const seconds = together.map((one) => getDurationSeconds(one) || Number.POSITIVE_INFINITY);
    const sum = seconds.reduce((sum, one) => sum + one, 0);
    const bytes = estimateDecodedBytes(sum, stream.sampleRate);
    return together.length > 1 && bytes >= MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES;
  }

  return { describe, isForcedBounded };
}
