import { framesOf } from '../mixer/rate';

const SOUND = framesOf(200);
const SILENCE = framesOf(2000);

/**
 * Tells when a device has played sound, or silence, for so long that it is time to choose anew how far
 * ahead of it sound is mixed: a gap is worse than a late start, but a gap in silence is heard by
 * nobody.
 */
export function createSoundWatch() {
  let sounds = false;
  let lasted = 0;
  /** To be told of each block: how long it is, and how many voices are heard in it. */
  return (frames: number, voices: number): 'sound' | 'silence' | null => {
    lasted = sounds === voices > 0 ? lasted + frames : frames;
    sounds = voices > 0;
    if (lasted < (sounds ? SOUND : SILENCE)) return null;
    lasted = 0;
    return sounds ? 'sound' : 'silence';
  };
}
