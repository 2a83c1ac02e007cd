import type { Needs } from '../services';
import type { Cue } from '../show-model';

/** What is known of the cues' files, and how the cue editor has them played. */
export interface Media {
  /** The address at which the page can play the cue's file; null when it has none. */
  getCueAudioSrc(cue: Cue): string | null;
  /** The same for the video outputs, which can't reach what lies only in this page. */
  getCueVideoOutputSrc(cue: Cue): string | null;
  /** Whether there is sound in the cue's file; undefined while nobody knows. */
  resolveCueEmbeddedAudioState(cue: Cue): boolean | undefined;
  /** Which part of its media an Audio cue plays; null while its length is unknown. */
  getCueEditorRuntimeModel(cue: Cue): CueEditorModel | null;

  /** Gives the cue another file, and finds out about it. */
  setCueSourceAndAnalyze(cue: Cue, source: string | File): Promise<void>;
  /** Finds out how long these cues are. Leaves alone those that are gone by then. */
  updateCueDurationFromSource(cues: readonly Cue[]): Promise<void>;

  /** Keeps as much for later as the settings allow, and drops the rest. */
  configureCaches(): void;
  /** Moves the playhead of the group that the sequence panel shows. For a steady tick. */
  updateSequencePlayheadFromRunningGroup(): void;
}

/** Seconds of the media. */
export interface CueEditorModel {
  duration: number;
  inSeconds: number;
  outSeconds: number;
  /** From In to Out, over and over. */
  fullLoop: boolean;
  /** Between In and Out, in their order there. */
  markers: {
    /** Its place in the cue's own list. */
    sourceIndex: number;
    /** Where the stretch begins that the marker repeats. */
    regionStartSeconds: number;
    seconds: number;
    /** How often it is repeated, -1 without end. */
    loopCount: number;
  }[];
}

/** Not built yet: no cue has a file. */
export function createMedia(
  _services: Needs<'bridge' | 'clock' | 'settings' | 'show' | 'playback' | 'transport' | 'log'>,
): Media {
  const nothing = () => {};
  const done = async () => {};
  return {
    getCueAudioSrc: () => null,
    getCueVideoOutputSrc: () => null,
    resolveCueEmbeddedAudioState: () => undefined,
    getCueEditorRuntimeModel: () => null,
    setCueSourceAndAnalyze: done,
    updateCueDurationFromSource: done,
    configureCaches: nothing,
    updateSequencePlayheadFromRunningGroup: nothing,
  };
}
