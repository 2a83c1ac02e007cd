import type { Engine } from '../engine';
import { createGroupStart } from '../groups/start';
import type { Run } from '../run';
import { createAudioStart } from './audio';
import { createSpeechStart } from './speech';
import { createTimecodeStart } from './timecode';
import { createHoldStart, createTimedStart } from './timed';
import { createVideoStart } from './video';

export { createMediaPlayer, type MediaPlayer } from './media-player';

/**
 * Starts one type of cue: readies what it is heard and seen through, calls `beginCue` when that
 * begins, and sees to its end. Goes through `during` at every wait. Throws what is wrong.
 */
export type Start = (run: Run) => void | Promise<void>;

/** By the type's name in lower case. What has none plays for its time. */
export type Starts = Readonly<Record<string, Start>> & { readonly timed: Start };

export function createStarts(engine: Engine): Starts {
  return {
    audio: createAudioStart(engine),
    video: createVideoStart(engine),
    tts: createSpeechStart(engine),
    timecode: createTimecodeStart(engine),
    hold: createHoldStart(engine),
    group: createGroupStart(engine),
    timed: createTimedStart(engine),
  };
}
