import type { TimecodeState } from '../../../bridge/requests/midi';
import type { TimecodeSession } from './session';

/** The requests to one running output of timecode. */
export interface TimecodeDevice {
  pause(): Promise<TimecodeState>;
  resume(): Promise<TimecodeState>;
  seek(frame: number): Promise<TimecodeState>;
  getState(): Promise<TimecodeState>;
  stop(): Promise<unknown>;
}

/** Timecode that a device of the main process sends. */
export function createDeviceSession(device: TimecodeDevice, startFrame: number): TimecodeSession {
  let frame = startFrame;
  /** Counts pauses, resumes and seeks: a position that was asked for before one is out of date. */
  let moves = 0;
  let isAsking = false;

  async function move(answer: Promise<TimecodeState>): Promise<number> {
    moves += 1;
    const state = await answer;
    moves += 1;
    if (!state.ok) throw new Error(state.error || 'The timecode output did not answer');
    frame = state.currentFrame ?? frame;
    return state.currentFrame ?? Number.NaN;
  }

  return {
    get frame() {
      return frame;
    },
    async pause() {
      await move(device.pause());
    },
    async resume(from) {
      // By the time that the first request is answered, another frame would be due.
      await Promise.all([move(device.seek(from)), move(device.resume())]);
    },
    seek: (to) => move(device.seek(to)),
    async follow() {
      if (isAsking) return null;
      isAsking = true;
      const asked = moves;
      try {
        const state = await device.getState();
        if (asked !== moves) return null;
        if (!state.ok || state.currentFrame === undefined) {
          return (!state.ok && state.error) || 'The session has ended';
        }
        frame = state.currentFrame;
        return null;
      } finally {
        isAsking = false;
      }
    },
    async stop() {
      await device.stop();
    },
  };
}
