import { framesOf } from '../mixer/rate';

const SILENCE = framesOf(2000);

/**
 * Calls back whenever nothing was heard for two seconds. Then sound may be mixed less far ahead of
 * the device again: the lead grows when it proves too short, since a gap is worse than a late start,
 * but a gap in silence is heard by nobody.
 */
export function createSilenceWatch(onSilence: () => void) {
  let silent = 0;
  /** To be told of each block: how long it is, and how many voices are heard in it. */
  return (frames: number, voices: number): void => {
    silent = voices > 0 ? 0 : silent + frames;
    if (silent < SILENCE) return;
    silent = 0;
    onSilence();
  };
}
