import type { Passes, Stretch } from '../../bridge/requests/passes';
import { isRecord, listOf } from '../settings/stored-values';
import { readFileEnvelope } from './gain-envelope';

export type { FileEnvelope, Passes, Stretch } from '../../bridge/requests/passes';

/** Where a voice stands in its passes. */
export interface Place {
  readonly stretch: number;
  readonly frame: number;
  /** How often the stretch was heard to its end already. */
  readonly made: number;
}

/** Frames a second of all that is counted here, and of all that the mixer plays. */
export const PASS_RATE = 48_000;

export const toFrame = (seconds: number) => Math.round(seconds * PASS_RATE);

/** A whole file, once. */
export const WHOLE_FILE: Passes = { stretches: [{ from: 0, to: null, times: 1 }], again: null };

/** The number of a frame; undefined when none was sent. */
export function readFrame(sent: unknown): number | undefined {
  return typeof sent === 'number' && sent >= 0 ? Math.round(sent) : undefined;
}

export function readSeconds(sent: unknown): number | null {
  return typeof sent === 'number' && sent >= 0 ? sent : null;
}

/** The passes that a page sent. */
export function readPasses(sent: unknown): Passes {
  const { stretches, again, padded, envelope } = isRecord(sent) ? sent : {};
  const frameOf = (value: unknown) => Math.max(0, Math.round(Number(value)) || 0);
  const orNull = (value: unknown) => (typeof value === 'number' ? frameOf(value) : null);
  const read = listOf(stretches, Number.POSITIVE_INFINITY).map((one): Stretch => {
    const { from, to, times } = isRecord(one) ? one : {};
    return { from: frameOf(from), to: orNull(to), times: orNull(times) };
  });
  if (read.length === 0) return WHOLE_FILE;
  const first = orNull(again);
  return {
    stretches: read,
    again: first !== null && first < read.length ? first : null,
    padded: padded === true,
    envelope: readFileEnvelope(envelope),
  };
}

/** The frame behind the last one that is heard of a stretch, in a file that ends at `fileEnd`. */
export function endOfStretch(
  { stretches, padded }: Passes,
  stretch: number,
  fileEnd: number,
): number {
  const to = stretches[stretch]?.to ?? null;
  return to === null || (to > fileEnd && !padded) ? fileEnd : to;
}

/** Where a voice goes on behind the end of its stretch; null when it has played all its passes. */
export function turn(passes: Passes, { stretch, made }: Place): Place | null {
  const now = passes.stretches[stretch];
  return now && (now.times === null || made + 1 < now.times)
    ? { stretch, frame: now.from, made: made + 1 }
    : passBy(passes, stretch);
}

/** Where a voice goes on when it doesn't repeat this stretch, however often that is to be heard. */
export function passBy({ stretches, again }: Passes, stretch: number): Place | null {
  const next = stretch + 1 < stretches.length ? stretch + 1 : again;
  const after = next === null ? undefined : stretches[next];
  return next === null || !after ? null : { stretch: next, frame: after.from, made: 0 };
}

/**
 * Where a voice begins new passes when its sound stands at this frame: at the first stretch that
 * isn't over by then. A stretch that ends before the frame, but is to be repeated, begins again.
 */
export function enter(passes: Passes, frame: number): Place {
  const { stretches } = passes;
  const isOver = ({ to, times }: Stretch) => to !== null && frame >= to && times === 1;
  const stretch = stretches.findIndex((one) => !isOver(one));
  const now = stretches[stretch];
  if (!now) {
    const last = stretches.length - 1;
    return passBy(passes, last) ?? { stretch: last, frame, made: 0 };
  }
  const place = { stretch, frame: Math.max(frame, now.from), made: 0 };
  return now.to !== null && frame >= now.to ? (turn(passes, place) ?? place) : place;
}

export interface Range {
  from: number;
  to: number;
}

/** The first frame from this one on that no held piece has. */
export function behindHeld(held: readonly Range[], frame: number): number {
  const piece = held.find(({ from, to }) => from <= frame && frame < to);
  return piece ? behindHeld(held, piece.to) : frame;
}

/**
 * What may be heard within so many frames from a place on, in that order, and after how many frames
 * at the earliest. An endless stretch may be let go at any time, so what lies behind counts as well.
 * As long as the file's end isn't known, nothing lies behind it.
 */
export function soundAhead(
  passes: Passes,
  { stretch: first, frame, made }: Place,
  frames: number,
  fileEnd: number | null,
): (Range & { after: number })[] {
  const ahead: (Range & { after: number })[] = [];
  let after = 0;
  const add = (from: number, to: number) => {
    const end = Math.min(to, from + frames - after);
    if (end > from) ahead.push({ from, to: end, after });
  };
  /**
   * The stretches that were counted from their beginning on: counted again, they would add nothing.
   */
  const seen = new Set<number>();
  let isFirst = true;
  for (let at: number | null = first; at !== null && after < frames && !seen.has(at); ) {
    const stretch: Stretch | undefined = passes.stretches[at];
    if (!stretch) break;
    const { from, times } = stretch;
    const to = stretch.to ?? fileEnd ?? Number.POSITIVE_INFINITY;
    const begin = isFirst ? Math.max(from, frame) : from;
    const repeats = times === null ? 1 : times - 1 - (isFirst ? made : 0);
    add(begin, to);
    after += Math.max(0, to - begin);
    if (repeats > 0 && begin > from) add(from, Math.min(to, begin));
    if (repeats > 0 && times !== null) after += repeats * (to - from);
    if (begin === from) seen.add(at);
    isFirst = false;
    at = at + 1 < passes.stretches.length ? at + 1 : passes.again;
  }
  return ahead;
}
