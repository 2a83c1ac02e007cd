import { formatDuration, formatDurationPrecise } from '../../../morvane-core/time-text';
import type { Cue, CueFields } from './cue';
import { isOpenEnd, known, loopsToEnd } from './durations';

/** What follows from the length of a cue's media. */
export type MediaLengthFields = Pick<
  CueFields,
  'durationSeconds' | 'duration' | 'endTime' | 'loopOut' | 'mvmedia'
>;

/** What a cue stores of its media's length; null when that isn't known. */
export function mediaLengthFields(cue: Cue, seconds: number): MediaLengthFields | null {
  if (known(seconds) === undefined) return null;
  const duration = formatDuration(seconds);
  return {
    durationSeconds: seconds,
    duration,
    ...(isOpenEnd(cue.endTime) && { endTime: duration }),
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
