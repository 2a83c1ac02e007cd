import type { Needs } from '../../services';
import { getDurationSeconds, hasCuePoints, mediaLengthFields } from '../../show-model';
import { getAudioAnalysisKey } from './analysis';

const HARDLY_ANY = 0.0005;

/**
 * Gives cues the length that was counted in their files: what a file says of itself may be wrong by
 * half a minute. Cues with points keep the length by which these were set.
 */
export function createCountedLength(services: Needs<'show'>) {
  return (key: string, seconds: number): void => {
    const { show } = services;
    const cues = show.lists
      .flatMap((list) => list.cues)
      .filter((cue) => cue.type === 'Audio' && getAudioAnalysisKey(cue) === key)
      .filter((cue) => {
        const known = getDurationSeconds(cue);
        const isMeasured = cue.mvmedia && Math.abs(known - seconds) <= HARDLY_ANY;
        return known === 0 || (!hasCuePoints(cue) && !isMeasured);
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
