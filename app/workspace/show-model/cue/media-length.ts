import { formatDuration, formatDurationPrecise } from '../../../morvane-core/time-text';
import type { Cue, CueFields } from './cue';
import { type PointFields, pointsAtNewLength } from './cue-points';
import { getExactMediaSeconds, isOpenEnd, known, loopsToEnd } from './durations';

/** What follows from the length of a cue's media. */
export type MediaLengthFields = Pick<
  CueFields,
  'durationSeconds' | 'duration' | 'endTime' | 'loopOut' | 'mvmedia' | keyof PointFields
>;

/**
 * What a cue stores of its media's length; null when that isn't known. Its points stay where they are in
 * the media: a song that was exported again with a longer end is still looped on the beat.
 */
export function mediaLengthFields(cue: Cue, seconds: number): MediaLengthFields | null {
  if (known(seconds) === undefined) return null;
  const duration = formatDuration(seconds);
  const before = getExactMediaSeconds(cue);
  return {
    durationSeconds: seconds,
    duration,
    ...(isOpenEnd(cue.endTime) && { endTime: duration }),
    ...(before && before !== seconds && pointsAtNewLength(cue, before / seconds)),
    ...(loopsToEnd(cue) && { loopOut: formatDurationPrecise(seconds) }),
    mvmedia: {
      format: 'mvmedia',
      version: 2,
      mediaType: cue.type === 'Video' ? 'Video' : 'Audio',
      sourcePath: cue.file ?? '',
      ...cue.mvmedia,
      durationSeconds: seconds,
      durationDisplay: duration,
    },
  };
}
