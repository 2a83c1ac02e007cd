import type { FileEnvelope, GainPoint } from '../../bridge/requests/passes';
import type { Reader } from '../settings/field-readers';
import { choiceOf, isRecord, listOf, numberOf, recordOf, textOf } from '../settings/stored-values';
import { dbToLinear, normalizeDbValue } from './levels';

/** A curve of gain over the media, by position. */
export interface GainEnvelope {
  keyframes: GainKeyframe[];
}

export interface GainKeyframe extends GainPoint {
  readonly id: string;
}

/**
 * An envelope as it was stored. Keyframes may lie behind the end of the media for a while: a file
 * that is just being written grows.
 */
export const readGainEnvelope: Reader<GainEnvelope> = (stored) =>
  isRecord(stored)
    ? { ...stored, keyframes: readKeyframes(stored.keyframes, Number.POSITIVE_INFINITY) }
    : undefined;

/** What is read of a cue; a show may hold anything there. */
interface WithEnvelope {
  readonly cueEditorGainEnvelope?: unknown;
}

/** The keyframes of a cue by their position. Each has an id of its own, the same at each reading. */
export function normalizeCueGainEnvelopeRuntime(cue: WithEnvelope): GainEnvelope {
  return { keyframes: readKeyframes(recordOf(cue.cueEditorGainEnvelope).keyframes) };
}

function readKeyframes(stored: unknown, mostPercent = 100): GainKeyframe[] {
  const ids = new Set<string>();
  const read = listOf(stored, Number.POSITIVE_INFINITY).map((one, index): GainKeyframe => {
    const { id, percent, gainDb, interpolation, ...unknown } = recordOf(one);
    let own = textOf(id, `gain-runtime-${index}`);
    while (ids.has(own)) own = `${own}-${index}`;
    ids.add(own);
    return {
      ...unknown,
      id: own,
      percent: numberOf(percent, 0, 0, mostPercent),
      gainDb: normalizeDbValue(gainDb, 0),
      interpolation: choiceOf(textOf(interpolation).toLowerCase(), ['linear', 'curve'], 'linear'),
    };
  });
  return read.sort((a, b) => a.percent - b.percent);
}

/** What a page sent; nothing for a file that is heard as it is. */
export function readFileEnvelope(sent: unknown): FileEnvelope | undefined {
  if (!isRecord(sent)) return undefined;
  const keyframes = readKeyframes(sent.keyframes);
  return keyframes.length > 0 ? { keyframes, frames: numberOf(sent.frames, 0, 0) } : undefined;
}

/**
 * The keyframes of each envelope that was read: running cues ask for them all the time. An envelope
 * is replaced and never written into, so they stay right.
 */
const known = new WeakMap<object, readonly GainKeyframe[]>();

/** The keyframes of `normalizeCueGainEnvelopeRuntime`, for whoever asks often. */
export function keyframesOf(cue: WithEnvelope): readonly GainKeyframe[] {
  const { cueEditorGainEnvelope: stored } = cue;
  if (typeof stored !== 'object' || stored === null) return [];
  let keyframes = known.get(stored);
  if (!keyframes) {
    ({ keyframes } = normalizeCueGainEnvelopeRuntime(cue));
    known.set(stored, keyframes);
  }
  return keyframes;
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
function toPercent(at: number, length: number): number {
  return length > 0 ? numberOf((at / length) * 100, 0, 0, 100) : 0;
}

/** The gain in dB at a share of the media. */
export function gainAt(keyframes: readonly GainPoint[], percent: number): number {
  const next = keyframes.findIndex((keyframe) => keyframe.percent >= percent);
  const [left, right] = [keyframes[next - 1], keyframes[next]];
  if (!right) return keyframes.at(-1)?.gainDb ?? 0;
  if (!left) return right.gainDb;
  const progress = (percent - left.percent) / (right.percent - left.percent);
  const eased = left.interpolation === 'curve' ? progress ** 2 * (3 - 2 * progress) : progress;
  return normalizeDbValue(left.gainDb + (right.gainDb - left.gainDb) * eased);
}

/**
 * The gain is worked out every 5 ms of the file, and goes there on a straight line. So a step in
 * the line doesn't click.
 */
const GAIN_FRAMES = 240;

/**
 * Applies an envelope to decoded sound: to the `count` frames that each side holds from index `at`
 * on. In the file they begin at `frame`.
 */
export function applyFileEnvelope(
  { keyframes, frames }: FileEnvelope,
  frame: number,
  sides: readonly Float32Array[],
  at: number,
  count: number,
): void {
  const gainOf = (point: number) => dbToLinear(gainAt(keyframes, toPercent(point, frames)));
  for (let done = 0; done < count; ) {
    const since = (frame + done) % GAIN_FRAMES;
    const begin = frame + done - since;
    const first = gainOf(begin);
    const step = (gainOf(begin + GAIN_FRAMES) - first) / GAIN_FRAMES;
    const end = Math.min(count, done + GAIN_FRAMES - since);
    for (const side of sides) {
      let gain = first + since * step;
      for (let i = at + done; i < at + end; i += 1, gain += step) {
        side[i] = (side[i] as number) * gain;
      }
    }
    done = end;
  }
}
