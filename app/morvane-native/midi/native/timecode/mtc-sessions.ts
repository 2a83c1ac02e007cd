/*
 * Holds the position and settings of each time code session on the calling side, and answers with
 * its state without asking the sending thread. A position isn't counted up: it follows from a
 * frame, the time at which it was reached and the frame rate, so orders go out only when a session
 * starts, changes or ends. Pausing, resuming and seeking share one path, which works out the frame
 * reached, begins a new timeline and passes it on.
 */
import type { MtcStart, TimecodeState } from '../../../../bridge/requests/midi';
import type { MtcOrder } from './mtc-sender';
import { frameAt, threadTime } from './timeline';

interface MtcSessions {
  startMtcOutput(options: MtcStart): TimecodeState;
  pauseMtcOutput(session: number): TimecodeState;
  resumeMtcOutput(session: number): TimecodeState;
  seekMtcOutput(session: number, frame: number): TimecodeState;
  stopMtcOutput(session: number): TimecodeState;
  getMtcOutputState(session: number): TimecodeState;
  /** Ends the sessions of an output, or all of them. */
  end(why: string, output?: string): void;
}

interface Orders {
  follow(order: MtcOrder): void;
  stop(session: number): void;
}

/** Keeps where each session is. The thread that sends is only told of changes. */
export function createMtcSessions({ follow, stop }: Orders): MtcSessions {
  const sessions = new Map<number, MtcOrder>();
  let whyGone = 'This timecode output is not running.';

  const stateOf = ({ timeline }: MtcOrder): TimecodeState => ({
    ok: true,
    currentFrame: Math.floor(frameAt(timeline, threadTime())),
    paused: timeline.since === null,
  });

  // `next` gets the frame reached and names what changes. Without `runs`, a paused session stays
  // paused when it is moved.
  function change(id: number, next: (frame: number) => { frame?: number; runs?: boolean }) {
    const session = sessions.get(id);
    if (!session) return { ok: false, error: whyGone } as const;
    const { timeline } = session;
    const now = threadTime();
    const reached = frameAt(timeline, now);
    const { frame, runs = timeline.since !== null } = next(reached);
    // At 25 fps, a session that ran from frame 100 for 2000 ms is paused at 100 + 2000 * 0.025 =
    // 150; resuming goes on from there.
    session.timeline = { ...timeline, frame: frame ?? reached, since: runs ? now : null };
    // Only a seek names a frame and so jumps. After a pause or resume the thread goes on with its
    // next quarter frame.
    follow({ ...session, jumps: frame !== undefined });
    return stateOf(session);
  }

  return {
    startMtcOutput(options) {
      const { actualFps, nominalFps, dropFrame, mtcRateCode } = options;
      const isKnown = actualFps >= 20 && actualFps <= 30 && [24, 25, 30].includes(nominalFps);
      if (!isKnown || ![0, 1, 2, 3].includes(mtcRateCode)) {
        return { ok: false, error: 'This timecode has no valid frame rate.' };
      }
      const session: MtcOrder = {
        session: options.sessionId,
        output: options.deviceId,
        count: { nominalFps, dropFrame, mtcRateCode },
        timeline: { frame: wholeFrame(options.startFrame), since: threadTime(), actualFps },
        jumps: true,
      };
      sessions.set(options.sessionId, session);
      follow(session);
      return stateOf(session);
    },
    pauseMtcOutput: (id) => change(id, () => ({ runs: false })),
    resumeMtcOutput: (id) => change(id, () => ({ runs: true })),
    seekMtcOutput: (id, frame) => change(id, () => ({ frame: wholeFrame(frame) })),
    stopMtcOutput(id) {
      const session = sessions.get(id);
      // Stopping twice, or after `end`, is no failure.
      if (!session) return { ok: true, skipped: true };
      sessions.delete(id);
      stop(id);
      return stateOf(session);
    },
    getMtcOutputState(id) {
      const session = sessions.get(id);
      return session ? stateOf(session) : { ok: false, error: whyGone };
    },
    end(why, output) {
      for (const session of [...sessions.values()]) {
        if (output !== undefined && session.output !== output) continue;
        // Set only when a session really ends, so closing an output without time code leaves the
        // earlier reason in place.
        whyGone = why;
        sessions.delete(session.session);
        stop(session.session);
      }
    },
  };
}

const wholeFrame = (frame: number) => Math.max(0, Math.round(frame));
