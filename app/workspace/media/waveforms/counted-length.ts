import type { Needs } from '../../services';
import { type Cue, getDurationSeconds, hasCuePoints, mediaLengthFields } from '../../show-model';
import type { Identity } from '..';
import { getAudioAnalysisKey, isSameFile } from './analysis';

const HARDLY_ANY = 0.0005;

/**
 * How long a cue's media is: so many seconds were counted in its file, and what that says of itself
 * may be wrong by half a minute. Cues with points take only a longer count. By the said length the log
 * tells that a half copied song ends early.
 */
export function lengthByCount(cue: Cue, said: number, counted: number): number {
  return hasCuePoints(cue) ? Math.max(said, counted) : counted;
}

/**
 * Gives cues the length that was counted in their files. `readAnew` is called for those that know
 * another file at this place.
 */
export function createCountedLength(
  services: Needs<'show'>,
  readAnew: (cue: Cue, file: NonNullable<Identity>) => void,
) {
  return (key: string, seconds: number, file: Identity): void => {
    const { show } = services;
    const isOther = ({ mvmedia }: Cue) =>
      file && mvmedia?.sourceIdentity && !isSameFile(file, mvmedia.sourceIdentity);
    const all = show.lists
      .flatMap((list) => list.cues)
      .filter((cue) => cue.type === 'Audio' && getAudioAnalysisKey(cue) === key);
    if (file) for (const cue of all.filter(isOther)) readAnew(cue, file);
    const cues = all
      .filter((cue) => !isOther(cue))
      .filter((cue) => {
        const known = getDurationSeconds(cue);
        const isMeasured = cue.mvmedia || hasCuePoints(cue);
        const isOff = Math.abs(lengthByCount(cue, known, seconds) - known) > HARDLY_ANY;
        return !isMeasured || isOff;
      });
    if (cues.length === 0) return;
    show.edit({ unsaved: false }, (write) => {
      for (const cue of cues) {
        const fields = mediaLengthFields(cue, seconds);
        if (fields) write.cue(cue, fields);
      }
    });
  };
}
