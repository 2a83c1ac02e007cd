import type { MediaInspection, SeenFile } from '../../bridge/requests/media';
import type { Cue } from '../show-model';
import type { PerformanceCacheManager } from './performance-cache';
import type { AudioAnalysis } from './waveforms/analysis';

/** What is known of the cues' files, and the editors that show it. */
export interface Media extends CueFiles, Analyses, Caches {
  /** Brings the editors in the bottom panel to life. */
  bindEditors(): void;
  /** Deletes the gain point that is selected in the cue editor. False when none is. */
  deleteSelectedGainPoint(): boolean;
  /** Ends what the Cue Editor plays apart from the show. */
  stopPreview(): void;

  /** The address at which the page can play the cue's file; null when it has none. */
  getCueAudioSrc(cue: Cue): string | null;
  /** The file's address for the video outputs, which can't reach what lies only in this page. */
  getCueVideoOutputSrc(cue: Cue): string | null;
  /** Whether there is sound in the cue's file; undefined while nobody knows. */
  resolveCueEmbeddedAudioState(cue: Cue): boolean | undefined;

  /** Moves the playhead of the group that the sequence panel shows. For a steady tick. */
  updateSequencePlayheadFromRunningGroup(): void;
}

/** The waveforms of the cues' files: worked out once, and again when a file has changed. */
export interface Analyses {
  /**
   * The waveform if it is there; else it will come. `isShown`: it goes before others, and its file is
   * looked at again.
   */
  requestAudioAnalysis(cue: Cue, how?: { isShown?: true }): AudioAnalysis | null;
  /** Cues with the same file have the same key, and share one scan. */
  getAudioAnalysisKey(cue: Cue): string;
  /** How far the work on the cue's waveform is; null when nobody has asked for it. */
  getScan(cue: Cue): WaveformScan | null;
  /**
   * Whether an Audio cue's file holds no sound that can be decoded, though it says how long it is:
   * a silent film, a protected song, or one of which only the beginning was copied.
   */
  isMute(cue: Cue): boolean;
  /** How long the file's sound is, when this very file was counted. */
  getCountedSeconds(cue: Cue, identity: Identity): number | null;
  /** Calls the listener with the key of a file whenever the work on its waveform has got on. */
  onScan(listener: (key: string, ready: AudioAnalysis | null) => void): () => void;
  /** Asks for all waveforms of the visible list, soon. */
  scheduleProjectWaveformBackgroundScan(): void;
}

/** Finds out about the cues' files. */
export interface CueFiles {
  /** Gives the cue another file, and finds out about it. */
  setCueSourceAndAnalyze(cue: Cue, source: string | File): Promise<void>;
  /**
   * Finds out how long these cues are, before all others when GO waits for that. Leaves alone those
   * that are gone by then.
   */
  updateCueDurationFromSource(cues: readonly Cue[], isForGo?: boolean): Promise<void>;
  /** Whether no media was found in the cue's file when somebody last wanted to know. */
  isUnreadable(cue: Cue): boolean;
  /**
   * Finds out about the cue's file anew when it isn't the one that was read last: it may have
   * another length, or be broken. With `seen`, as it was found by whoever looks at all files, only
   * a few are read at a time.
   */
  updateWhenWrittenOver(cue: Cue, seen?: SeenFile): Promise<void>;
}

/** What this page keeps of media files, beside the files themselves. */
export interface Caches {
  readonly cache: PerformanceCacheManager;
  /** Keeps as much for later as the settings allow, and drops the rest. */
  configureCaches(): void;
}

export type Identity = MediaInspection['sourceIdentity'] | null;

export type WaveformScan =
  | { state: 'queued' | 'ready' }
  | { state: 'scanning'; progress: number }
  | { state: 'failed'; error: string };
