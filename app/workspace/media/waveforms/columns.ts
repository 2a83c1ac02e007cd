import type { AudioAnalysis } from './analysis';

/**
 * How loud each of `count` equal columns is that show these seconds of a file, from 0 to 1. Columns
 * outside of the file are silent.
 */
export function getColumns(
  { levels, duration }: AudioAnalysis,
  fromSeconds: number,
  toSeconds: number,
  count: number,
): Float32Array {
  const columns = new Float32Array(count);
  const wanted = (count * duration) / Math.max(1e-9, toSeconds - fromSeconds);
  const peaks = levels.find((level) => level.length >= wanted) ?? levels.at(-1);
  if (!peaks || duration <= 0 || toSeconds <= fromSeconds) return columns;
  const first = (fromSeconds / duration) * peaks.length;
  const each = ((toSeconds - fromSeconds) / duration / count) * peaks.length;
  for (let column = 0; column < count; column += 1) {
    const begin = Math.max(0, Math.floor(first + column * each));
    const end = Math.min(
      peaks.length,
      Math.max(begin + 1, Math.floor(first + (column + 1) * each)),
    );
    let loudest = 0;
    for (let at = begin; at < end; at += 1) loudest = Math.max(loudest, peaks[at] as number);
    columns[column] = loudest;
  }
  return columns;
}
