import { framesOf } from '../mixer/rate';

const RESTED = framesOf(2000);

/**
 * How far ahead of the device sound is mixed grows when it proves too little, since a break is worse
 * than a late start. Whenever nothing was heard for a while, it may be tried with less again: what
 * is too late then, nobody hears.
 */
export function createRest(onRested: () => void) {
  let silent = 0;
  /** To be told of each block with the voices that it holds. */
  return (frames: number, voices: number): void => {
    silent = voices > 0 ? 0 : silent + frames;
    if (silent < RESTED) return;
    silent = 0;
    onRested();
  };
}
