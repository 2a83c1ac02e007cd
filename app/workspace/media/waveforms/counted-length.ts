import type { Needs } from '../../services';
import { getDurationSeconds, mediaLengthFields } from '../../show-model';
import { getAudioAnalysisKey } from './analysis';

const HARDLY_ANY = 0.0005;

/**
 * Gives cues the length that was counted in their files: what a file says of itself may be wrong by
 * half a minute.
 */
export function createCountedLength(services: Needs<'show'>) {
  return (key: string, seconds: number): void => {
    const { show } = services;
    const cues = show.lists
      .flatMap((list) => list.cues)
      .filter((cue) => cue.type === 'Audio' && getAudioAnalysisKey(cue) === key)
      .filter((cue) => {
        return !cue.mvmedia || Math.abs(getDurationSeconds(cue) - seconds) > HARDLY_ANY;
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
