import type { CueType } from '../../show-model';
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

/** A cue of a type that this version doesn't know plays for its time; a Section never plays. */
export type Starts = Readonly<Record<Exclude<CueType, 'Section'> | 'unknown', Start>>;

export function createStarts(engine: Engine): Starts {
  return {
    Audio: createAudioStart(engine),
    Video: createVideoStart(engine),
    TTS: createSpeechStart(engine),
    Timecode: createTimecodeStart(engine),
    Hold: createHoldStart(engine),
    Group: createGroupStart(engine),
    OSC: createOscStart(engine),
    MIDI: createMidiStart(engine),
    Play: createControlStart(engine, createPlayAction(engine)),
    Pause: createControlStart(engine, createPauseAction(engine)),
    Stop: createControlStart(engine, createStopAction(engine)),
    Release: createControlStart(engine, createReleaseAction(engine)),
    Fade: createControlStart(engine, createFadeAction(engine)),
    unknown: createTimedStart(engine),
  };
}
