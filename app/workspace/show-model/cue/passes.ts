import { keyframesOf } from '../../../morvane-core/sound/gain-envelope';
import {
  type FileEnvelope,
  PASS_RATE,
  type Passes,
  type Stretch,
  toFrame,
} from '../../../morvane-core/sound/passes';
import type { Cue } from './cue';
import { getCueLoopRange, type LoopState } from './cue-loop';
import { type CueEditorModel, getCueEditorRuntimeModel } from './cue-points';
import { getDurationSeconds } from './durations';

/**
 * What is heard of a cue's file: the stretches between its markers, each with its repeats, and the
 * loop.
 */
export interface CuePasses extends Passes {
  /**
   * The marker that ends each stretch, by its place in the cue's list; null for the last stretch.
   */
  readonly owners: readonly (number | null)[];
}

/**
 * What was heard since the loop last began anew. The operator may change the points meanwhile: what
 * is behind stays behind.
 */
export interface Heard {
  /** The markers that the sound has passed. They repeat nothing more, wherever they are moved. */
  readonly passed: ReadonlySet<number>;
  /** How often the marker that comes next was repeated. */
  readonly repeated: { marker: number; times: number } | null;
}

export const NOTHING_HEARD: Heard = { passed: new Set(), repeated: null };

/** A time that is written in milliseconds may miss the file's end by that much. */
const TO_THE_END = 0.001;

/**
 * The cue's passes as they are now. With `heard`, repeats that were heard already don't come again.
 */
export function getCuePasses(
  cue: Cue,
  run: LoopState | null = null,
  heard: Heard = NOTHING_HEARD,
): CuePasses {
  const isReleased = run?.loopReleased === true;
  const model = getCueEditorRuntimeModel(cue);
  // Sound that is let go of its loop still ends where the loop does. A picture goes on to the end
  // of the file.
  const loop = model || !isReleased ? getPlayedLoop(cue, model) : null;
  const duration = getDurationSeconds(cue);
  const end = loop?.to ?? model?.outSeconds ?? duration;
  const isToTheEnd =
    end === 0 ||
    end === Number.POSITIVE_INFINITY ||
    (end > duration - TO_THE_END && (model !== null || !loop));
  const to = isToTheEnd ? null : toFrame(end);

  const first = split(toFrame(model?.inSeconds ?? 0), to, model, { heard, isReleased });
  const how = { padded: model === null, envelope: getFileEnvelope(cue) };
  if (!loop || isReleased) return { ...first, again: null, ...how };
  const anew = split(toFrame(loop.from), to, model, { heard: NOTHING_HEARD, isReleased });
  return {
    stretches: [...first.stretches, ...anew.stretches],
    owners: [...first.owners, ...anew.owners],
    again: first.stretches.length,
    ...how,
  };
}

/** The cue's envelope as it is heard. That of a cue that isn't Audio has no effect. */
function getFileEnvelope(cue: Cue): FileEnvelope | undefined {
  const keyframes = cue.type === 'Audio' ? keyframesOf(cue) : [];
  return keyframes.length > 0 ? { keyframes, frames: toFrame(getDurationSeconds(cue)) } : undefined;
}

/** What counts as heard when somebody moves the sound to this second: all markers before it. */
export function getHeardBefore(cue: Cue, seconds: number): Heard {
  const markers = getCueEditorRuntimeModel(cue)?.markers ?? [];
  const behind = markers.filter((marker) => toFrame(marker.seconds) <= toFrame(seconds));
  return { passed: new Set(behind.map(({ sourceIndex }) => sourceIndex)), repeated: null };
}

/**
 * What was heard by now: `before`, and what a voice has played of these passes up to this place.
 */
export function getHeard(
  { owners, again }: CuePasses,
  before: Heard,
  { stretch, made }: { stretch: number; made: number },
): Heard {
  const isAnew = again !== null && stretch >= again;
  const behind = owners.slice(isAnew ? again : 0, stretch).filter((owner) => owner !== null);
  const marker = owners[stretch] ?? null;
  const earlier = isAnew || before.repeated?.marker !== marker ? 0 : before.repeated.times;
  return {
    passed: new Set([...(isAnew ? [] : before.passed), ...behind]),
    repeated: marker === null ? null : { marker, times: earlier + made },
  };
}

/** Where a cue's sound ends the last time, in seconds of its media; 0 when that isn't known. */
export function getSoundEndSeconds(cue: Cue): number {
  const model = getCueEditorRuntimeModel(cue);
  return (model && (getPlayedLoop(cue, model)?.to ?? model.outSeconds)) ?? getDurationSeconds(cue);
}

/**
 * How long the cue's sound still takes from this second of its media on, with all repeats that are
 * ahead.
 */
export function getSoundSecondsLeft(cue: Cue, mediaSeconds: number): number {
  const ahead = getCueEditorRuntimeModel(cue)?.markers.filter((one) => one.seconds > mediaSeconds);
  const repeats = (ahead ?? []).map(
    ({ loopCount, seconds, regionStartSeconds }) =>
      Math.max(0, loopCount) * (seconds - regionStartSeconds),
  );
  const left = getSoundEndSeconds(cue) - mediaSeconds;
  return Math.max(0, left) + repeats.reduce((sum, seconds) => sum + seconds, 0);
}

/**
 * Whether something in the cue is repeated until the operator lets it go: its loop, or a stretch.
 */
export function isEndless(cue: Cue, run: LoopState | null = null): boolean {
  if (getCueLoopRange(cue, run)) return true;
  const markers = getCueEditorRuntimeModel(cue)?.markers ?? [];
  return !run?.loopReleased && markers.some(({ loopCount }) => loopCount < 0);
}

/**
 * The part of the cue's loop that lies between In and Out; all between them when that leaves
 * nothing.
 */
function getPlayedLoop(cue: Cue, model: CueEditorModel | null) {
  const loop = getCueLoopRange(cue);
  if (!loop) return null;
  const whole = { from: model?.inSeconds ?? 0, to: model?.outSeconds ?? loop.loopOut };
  const from = Math.max(loop.loopIn, whole.from);
  const to = Math.min(loop.loopOut, whole.to);
  return to - from >= 1 / PASS_RATE ? { from, to } : whole;
}

/**
 * Parts the frames from `begin` to `end` at the markers. A marker that ends no frames is left out.
 */
function split(
  begin: number,
  end: number | null,
  model: CueEditorModel | null,
  { heard, isReleased }: { heard: Heard; isReleased: boolean },
): { stretches: Stretch[]; owners: (number | null)[] } {
  const stretches: Stretch[] = [];
  const owners: (number | null)[] = [];
  let from = begin;
  for (const { sourceIndex, seconds, loopCount } of model?.markers ?? []) {
    const to = toFrame(seconds);
    if (to <= from || (end !== null && to >= end)) continue;
    const isPassed = heard.passed.has(sourceIndex) || (loopCount < 0 && isReleased);
    const { marker, times } = heard.repeated ?? { marker: null, times: 0 };
    const left = loopCount - (marker === sourceIndex ? times : 0);
    stretches.push({
      from,
      to,
      times: isPassed ? 1 : loopCount < 0 ? null : Math.max(0, left) + 1,
    });
    owners.push(sourceIndex);
    from = to;
  }
  if (end === null || end > from || stretches.length === 0) {
    stretches.push({ from, to: end, times: 1 });
    owners.push(null);
  }
  return { stretches, owners };
}
