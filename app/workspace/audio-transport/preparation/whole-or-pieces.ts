import { type Cue, getCueFilePath, getDurationSeconds } from '../../show-model';
import type { WantedSound } from './main-decoder';

/** How a cue's sound is made ready: whole, or a beginning and then piece by piece. */

/** Seconds of one piece of a long file. */
export const MORVANE_NATIVE_HYBRID_CHUNK_SECONDS = 30;
/** Cues that start together are streamed from this many bytes on. */
export const MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES = 384 * 1024 * 1024;
const MORVANE_NATIVE_HYBRID_DEFAULT_SAMPLE_RATE = 48_000;

const LONG_SECONDS = 900;
const LONG_BYTES = 256 * 1024 * 1024;
const FAST_BOUNDED_SECONDS = 120;
const FAST_BOUNDED_BYTES = 64 * 1024 * 1024;
const STARTUP_SECONDS = 10;
const GROUP_STARTUP_SECONDS = 6;
/**
 * So much is asked for of a file that is made ready whole. Where the show only knows the length of
 * an older, shorter file, the rest comes piece by piece.
 */
const WHOLE_SECONDS = FAST_BOUNDED_SECONDS + 1;
const CHANNELS = 2;
const BYTES_PER_SAMPLE = 4;

export type HybridPlan = ReturnType<typeof getNativeAudioHybridPreparationPlan>;

/**
 * `groupForcedBounded`: the cue starts with others that don't fit into memory together. Shows keep
 * this record with the cue.
 */
export function getNativeAudioHybridPreparationPlan(
  cue: Cue,
  sampleRate = MORVANE_NATIVE_HYBRID_DEFAULT_SAMPLE_RATE,
  groupForcedBounded = false,
) {
  const durationSeconds = getDurationSeconds(cue);
  const targetSampleRate = Math.max(8000, sampleRate || MORVANE_NATIVE_HYBRID_DEFAULT_SAMPLE_RATE);
  const estimatedDecodedBytes = estimateDecodedBytes(durationSeconds, targetSampleRate);
  const fastBoundedDurationReached = durationSeconds >= FAST_BOUNDED_SECONDS;
  const fastBoundedMemoryReached = estimatedDecodedBytes >= FAST_BOUNDED_BYTES;
  const isLong = fastBoundedDurationReached || fastBoundedMemoryReached || groupForcedBounded;
  const [plannedMode, executionMode] =
    durationSeconds === 0
      ? (['pending-duration', 'classification-pending'] as const)
      : isLong
        ? (['chunked', 'chunked-wasapi-playback'] as const)
        : (['full-file', 'full-file'] as const);
  return {
    phase: 'Native audio preparation plan',
    plannedMode,
    executionMode,
    durationKnown: durationSeconds > 0,
    classificationOnly: false,
    chunkPlaybackActive: true,
    durationSeconds,
    targetSampleRate,
    outputChannels: CHANNELS,
    bytesPerSample: BYTES_PER_SAMPLE,
    estimatedDecodedBytes,
    durationThresholdSeconds: LONG_SECONDS,
    decodedBytesThreshold: LONG_BYTES,
    durationThresholdReached: durationSeconds >= LONG_SECONDS,
    memoryThresholdReached: estimatedDecodedBytes >= LONG_BYTES,
    fastBoundedDurationThresholdSeconds: FAST_BOUNDED_SECONDS,
    fastBoundedDecodedBytesThreshold: FAST_BOUNDED_BYTES,
    fastBoundedDurationReached,
    fastBoundedMemoryReached,
    groupForcedBounded,
    groupAggregateBoundedBytesThreshold: MORVANE_NATIVE_GROUP_AGGREGATE_BOUNDED_BYTES,
    chunkSeconds: MORVANE_NATIVE_HYBRID_CHUNK_SECONDS,
    aheadChunks: 3,
    behindChunks: 1,
    seekRequirement: 'range-aware-seek-active-for-wasapi-chunk-playback',
    startupWindowSeconds: groupForcedBounded
      ? GROUP_STARTUP_SECONDS
      : plannedMode === 'chunked'
        ? STARTUP_SECONDS
        : MORVANE_NATIVE_HYBRID_CHUNK_SECONDS,
  };
}

export function estimateDecodedBytes(seconds: number, sampleRate: number): number {
  return Math.ceil(seconds * sampleRate * CHANNELS * BYTES_PER_SAMPLE);
}

/** What is to be decoded so that a cue can sound. */
export interface WantedSounds {
  /** The first seconds, which are enough for GO: the rest follows while they are heard. */
  beginning: WantedSound;
  /** All of the file; null when it is never held whole, or is no longer than the beginning. */
  whole: WantedSound | null;
}

/**
 * What is to be decoded so that the cue sounds from this second of its media on. Throws when it
 * can't sound.
 */
export function getWantedSounds(
  cue: Cue,
  plan: HybridPlan,
  atSeconds: number,
  stream?: string,
): WantedSounds {
  const { plannedMode, targetSampleRate: sampleRate, durationSeconds } = plan;
  const path = getCueFilePath(cue);
  if (!path) throw new Error(`Cue ${cue.number} has no file on this machine.`);
  if (plannedMode === 'pending-duration') {
    throw new Error(`MEDIA_DURATION_NOT_READY: the length of ${path} is unknown.`);
  }
  const range = {
    startSeconds: toWholeFrames(atSeconds, sampleRate),
    seconds: Math.min(plan.startupWindowSeconds, STARTUP_SECONDS),
  };
  const isHeldWhole = plannedMode === 'full-file' && durationSeconds > range.seconds;
  return {
    beginning: { path, sampleRate, range, ...(isSequentialMp3(path) && { stream }) },
    whole: isHeldWhole
      ? { path, sampleRate, range: { startSeconds: 0, seconds: WHOLE_SECONDS } }
      : null,
  };
}

/** The bytes that the beginning takes up: a sting ends before the seconds that are asked for. */
export function sizeOfBeginning({ beginning, plan }: { beginning: WantedSound; plan: HybridPlan }) {
  const { range, sampleRate } = beginning;
  const left = Math.max(0, plan.durationSeconds - range.startSeconds);
  return estimateDecodedBytes(Math.min(range.seconds, left), sampleRate);
}

/** Pieces begin on a frame, so that the next one joins. */
function toWholeFrames(seconds: number, sampleRate: number): number {
  return Math.round(seconds * sampleRate) / sampleRate;
}

/** An MP3 is decoded in one go, since a decoder that begins in the middle lacks what came before. */
function isSequentialMp3(path: string): boolean {
  return /\.mp3$/i.test(path);
}
