/** Compares what was heard with its source. Both are stereo, and the source is noise. */

/** Frames that were heard as they stand in the source, one after the other. */
export interface Stretch {
  /** Its first frame, in what was heard and in the source. */
  heardAt: number;
  sourceAt: number;
  frames: number;
}

/** So many frames of noise are enough to find their place: they are the same nowhere else. */
const TELLING_FRAMES = 16;

/**
 * A source that was heard whole is one stretch; every gap, repeat and jump begins another. What
 * lies between them is silent, fades, or is no part of the source.
 */
export function stretchesOf(heard: Float32Array, source: Float32Array, tolerance = 0): Stretch[] {
  const isSame = (heardAt: number, sourceAt: number) =>
    Math.abs((heard[2 * heardAt] ?? Number.NaN) - (source[2 * sourceAt] ?? Number.NaN)) <=
      tolerance &&
    Math.abs((heard[2 * heardAt + 1] as number) - (source[2 * sourceAt + 1] as number)) <=
      tolerance;

  function framesAlike(heardAt: number, sourceAt: number, step: 1 | -1): number {
    let frames = 0;
    while (isSame(heardAt + step * frames, sourceAt + step * frames)) frames += 1;
    return frames;
  }

  /**
   * Finds where the sound goes on in the source. Looks near the end of the last stretch first,
   * since most breaks are short.
   */
  function find(heardAt: number, near: number): number | null {
    for (let away = 0; away < source.length / 2; away += 1) {
      if (framesAlike(heardAt, near + away, 1) >= TELLING_FRAMES) return near + away;
      if (framesAlike(heardAt, near - away, 1) >= TELLING_FRAMES) return near - away;
    }
    return null;
  }

  const stretches: Stretch[] = [];
  let near = 0;
  for (let at = 0; at < heard.length / 2; at += 256) {
    const found = heard[2 * at] === 0 ? null : find(at, near);
    if (found === null) continue;
    const before = framesAlike(at - 1, found - 1, -1);
    const behind = framesAlike(at, found, 1);
    stretches.push({ heardAt: at - before, sourceAt: found - before, frames: before + behind });
    at += behind;
    near = found + behind;
  }
  return stretches;
}
