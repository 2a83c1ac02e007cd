import { choiceOf, listOf, numberOf, recordOf, textOf } from '../settings/stored-values';
import { dbToLinear, normalizeDbValue } from './levels';

/** A curve of gain over the media, by position. */
export interface GainEnvelope {
  keyframes: GainKeyframe[];
}

export interface GainKeyframe {
  id: string;
  /** Of the media's length. */
  percent: number;
  /** -60 is silence. */
  gainDb: number;
  /** How the gain moves on to the next keyframe. */
  interpolation: 'linear' | 'curve';
}

/** What is read of a cue; a show may hold anything there. */
interface WithEnvelope {
  readonly cueEditorGainEnvelope?: unknown;
}

/** The keyframes of a cue by their position. Each has an id of its own, the same at each reading. */
export function normalizeCueGainEnvelopeRuntime(cue: WithEnvelope): GainEnvelope {
  const { keyframes } = recordOf(cue.cueEditorGainEnvelope);
  const ids = new Set<string>();
  const read = listOf(keyframes, Number.POSITIVE_INFINITY).map((stored, index): GainKeyframe => {
    const { id, percent, gainDb, interpolation } = recordOf(stored);
    let own = textOf(id, `gain-runtime-${index}`);
    while (ids.has(own)) own = `${own}-${index}`;
    ids.add(own);
    return {
      id: own,
      percent: numberOf(percent, 0, 0, 100),
      gainDb: numberOf(gainDb, 0, -60, 10),
      interpolation: choiceOf(textOf(interpolation).toLowerCase(), ['linear', 'curve'], 'linear'),
    };
  });
  return { keyframes: read.sort((a, b) => a.percent - b.percent) };
}

/**
 * The keyframes of each envelope that was read: running cues ask for them all the time. An envelope
 * is replaced and never written into, so they stay right.
 */
const known = new WeakMap<object, readonly GainKeyframe[]>();

function keyframesOf(cue: WithEnvelope): readonly GainKeyframe[] {
  const { cueEditorGainEnvelope: stored } = cue;
  if (typeof stored !== 'object' || stored === null) return [];
  let keyframes = known.get(stored);
  if (!keyframes) {
    ({ keyframes } = normalizeCueGainEnvelopeRuntime(cue));
    known.set(stored, keyframes);
  }
  return keyframes;
}

export function cueHasRuntimeGainEnvelope(cue: WithEnvelope): boolean {
  return keyframesOf(cue).length > 0;
}

/** The gain at a second of the media; between keyframes it moves in dB. */
export function evaluateCueGainEnvelope(
  cue: WithEnvelope,
  seconds: number,
  durationSeconds: number,
): { gainDb: number; linearGain: number } {
  const gainDb = gainAt(keyframesOf(cue), toPercent(seconds, durationSeconds));
  return { gainDb, linearGain: dbToLinear(gainDb) };
}

/** While the length is unknown, everything lies at the beginning. */
function toPercent(seconds: number, durationSeconds: number): number {
  return durationSeconds > 0 ? numberOf((seconds / durationSeconds) * 100, 0, 0, 100) : 0;
}

/** In dB, at a share of the media. */
export function gainAt(keyframes: readonly GainKeyframe[], percent: number): number {
  const next = keyframes.findIndex((keyframe) => keyframe.percent >= percent);
  const [left, right] = [keyframes[next - 1], keyframes[next]];
  if (!right) return keyframes.at(-1)?.gainDb ?? 0;
  if (!left) return right.gainDb;
  const progress = (percent - left.percent) / (right.percent - left.percent);
  const eased = left.interpolation === 'curve' ? progress ** 2 * (3 - 2 * progress) : progress;
  return normalizeDbValue(left.gainDb + (right.gainDb - left.gainDb) * eased);
}
