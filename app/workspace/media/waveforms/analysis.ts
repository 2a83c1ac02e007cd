import type { WaveformAnalysis } from '../../../bridge/requests/media';
import { isRecord } from '../../../morvane-core/settings/stored-values';
import type { Cue } from '../../show-model';

const AUDIO_ANALYSIS_VERSION = 4;
const SOURCE = 'native-media-r5-stream';
/** How many peaks each level has over the whole file. */
const AUDIO_ANALYSIS_LEVELS = [256, 1024, 4096, 16384] as const;

/** How loud a file is, all along. */
export interface AudioAnalysis {
  /** Seconds that were counted, not those that the file says. */
  duration: number;
  sampleRate: number;
  channels: number;
  /** The loudest sample, by which all peaks were divided. */
  maxPeak: number;
  /** From 0 to 1; the coarsest level first. */
  levels: readonly Float32Array[];
}

/** Cues with the same file share one. Empty for a cue that has nothing to be told from others. */
export function getAudioAnalysisKey({ file, fileObjectUrl, id, number, name }: Cue): string {
  return file || fileObjectUrl || id || number || name || '';
}

/** The form in which it lies on the disk; a fresh analysis has other marks. */
export function toStoredAnalysis({ duration, sampleRate, channels, ...reply }: WaveformAnalysis) {
  const { maxPeak, levels } = reply;
  const sound = { duration, sampleRate, channels, maxPeak };
  return { version: AUDIO_ANALYSIS_VERSION, source: SOURCE, ...sound, levels };
}

/** Null for what another version has stored, or what is damaged. */
export function readStoredAnalysis(stored: unknown): AudioAnalysis | null {
  if (!isRecord(stored) || stored.version !== AUDIO_ANALYSIS_VERSION) return null;
  const { levels } = stored;
  if (!isRecord(levels)) return null;
  const peaks = AUDIO_ANALYSIS_LEVELS.map((count) => levels[count]);
  if (!peaks.every((level) => Array.isArray(level) && level.length > 0)) return null;
  const numberOf = (value: unknown) => Number(value) || 0;
  return {
    duration: numberOf(stored.duration),
    sampleRate: numberOf(stored.sampleRate),
    channels: Math.max(1, numberOf(stored.channels)),
    maxPeak: numberOf(stored.maxPeak),
    levels: peaks.map((level) => Float32Array.from(level as number[])),
  };
}
