import { createControlStart } from '../actions/control';
import { createFadeAction } from '../actions/fade';
import { createMidiStart } from '../actions/midi';
import { createOscStart } from '../actions/osc';
import { createPauseAction } from '../actions/pause';
import { createPlayAction } from '../actions/play';
import { createReleaseAction } from '../actions/release';
import { createStopAction } from '../actions/stop';
import type { Engine } from '../engine';
import { createGroupStart } from '../groups/start';
import type { Run } from '../run/run';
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
    osc: createOscStart(engine),
    midi: createMidiStart(engine),
    play: createControlStart(engine, createPlayAction(engine)),
    pause: createControlStart(engine, createPauseAction(engine)),
    stop: createControlStart(engine, createStopAction(engine)),
    release: createControlStart(engine, createReleaseAction(engine)),
    fade: createControlStart(engine, createFadeAction(engine)),
    timed: createTimedStart(engine),
  };
}
