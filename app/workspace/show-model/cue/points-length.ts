import type { Cue, CueFields } from './cue';
import { type CuePoints, pointsAtNewLength } from './cue-points';
import { getExactMediaSeconds } from './durations';

/**
 * A cue's points and its envelope are percent of the media. So each belongs to one length, and is
 * replaced when the media gets another one, whoever finds that out: a song that was exported again
 * with a longer end is still looped on the beat, and undo leads back to the old second.
 */

const POINTS = ['cueEditorMarkers', 'cueEditorGainEnvelope'] as const;

interface Origin {
  /** The length that these points belong to. */
  seconds: number;
  /** What the operator set, and the length for that: the way back gives the old numbers. */
  set: CuePoints;
  setFor: number;
}

/** Points are replaced and never written into, so what is known of them stays right. */
const origins = new WeakMap<object, Origin>();

/** What a cue has to store after a step, in which its fields were changed that were like this `before`. */
export function followMediaLength(cue: Cue, before: CueFields): CueFields {
  const changed: CueFields = {};
  const seconds = getExactMediaSeconds(cue);
  let setFor: number | undefined;
  for (const name of POINTS) {
    if (!cue[name] && !before[name]) continue;
    const secondsBefore = getExactMediaSeconds({ ...cue, ...before }) ?? cue.pointsSeconds;
    noteLength(before[name], secondsBefore);
    noteLength(cue[name], name in before ? seconds : secondsBefore);
    setFor = origins.get(cue[name] ?? {})?.seconds ?? setFor;
    if (seconds) Object.assign(changed, { [name]: atLength(cue[name], seconds) });
  }
  return { ...changed, pointsSeconds: seconds ? undefined : setFor };
}

/** A value as it was when the cue held the `other` one, if they are points; else the same value. */
export function atLengthOf(value: unknown, other: unknown): unknown {
  const known = isObject(other) && origins.get(other);
  return known ? atLength(value, known.seconds) : value;
}

function noteLength(points: CuePoints | undefined, seconds: number | undefined): void {
  if (!points || !seconds || origins.has(points)) return;
  origins.set(points, { seconds, set: points, setFor: seconds });
}

function atLength(points: unknown, seconds: number): unknown {
  const known = isObject(points) && origins.get(points);
  if (!known || known.seconds === seconds) return points;
  const { set, setFor } = known;
  const moved = setFor === seconds ? set : pointsAtNewLength(set, setFor / seconds);
  origins.set(moved, { seconds, set, setFor });
  return moved;
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;
