import type { Needs } from '../services';
import type { Cue } from '../show-model';
import { type Analysis, createAnalysis } from './analysis';
import { resolveCueEmbeddedAudioState } from './embedded-audio';
import { getCueAudioSrc, getCueVideoOutputSrc } from './sources';

/** What is known of the cues' files, and how the cue editor has them played. */
export interface Media extends Analysis {
  /** The address at which the page can play the cue's file; null when it has none. */
  getCueAudioSrc(cue: Cue): string | null;
  /** The same for the video outputs, which can't reach what lies only in this page. */
  getCueVideoOutputSrc(cue: Cue): string | null;
  /** Whether there is sound in the cue's file; undefined while nobody knows. */
  resolveCueEmbeddedAudioState(cue: Cue): boolean | undefined;

  /** Keeps as much for later as the settings allow, and drops the rest. */
  configureCaches(): void;
  /** Moves the playhead of the group that the sequence panel shows. For a steady tick. */
  updateSequencePlayheadFromRunningGroup(): void;
}

export function createMedia(
  services: Needs<'bridge' | 'clock' | 'show' | 'transport' | 'log'>,
): Media {
  const nothing = () => {};
  return {
    getCueAudioSrc,
    getCueVideoOutputSrc,
    resolveCueEmbeddedAudioState,
    ...createAnalysis(services),

    // Not built yet.
    configureCaches: nothing,
    updateSequencePlayheadFromRunningGroup: nothing,
  };
}
