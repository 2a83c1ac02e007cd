import type { WaveformAnalysis } from '../../../bridge/requests/media';
import { isRecord } from '../../../morvane-core/settings/stored-values';
import type { Cue } from '../../show-model';
import type { Identity } from '..';

const AUDIO_ANALYSIS_VERSION = 4;
const SOURCE = 'native-media-r5-stream';
/** How many peaks each level has over the whole file. */
const AUDIO_ANALYSIS_LEVELS = [256, 1024, 4096, 16384] as const;

/** How loud a file is, all along. */
export interface AudioAnalysis {
  /** The length that was counted, in seconds. What the file says of itself may be wrong. */
  duration: number;
  sampleRate: number;
  channels: number;
  /** The loudest sample, by which all peaks were divided. */
  maxPeak: number;
  /** From 0 to 1; the coarsest level first. */
  levels: readonly Float32Array[];
}

/**
 * The key of a cue's waveform, the same for all cues with the same file. Empty for a cue with
 * nothing to tell it from others.
 */
export function getAudioAnalysisKey({ file, fileObjectUrl, id, number, name }: Cue): string {
  return file || fileObjectUrl || id || number || name || '';
}

/** An analysis in the form in which it is kept on the disk. */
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

export function isSameFile(one?: Identity, other?: Identity): boolean {
  return one?.sizeBytes === other?.sizeBytes && one?.modifiedMs === other?.modifiedMs;
}
