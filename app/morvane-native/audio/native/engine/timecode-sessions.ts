import type { LtcStart } from '../../../../bridge/requests/ltc';
import type { LtcOrder, Outcome, StreamQuestion } from '../worker/messages';

interface Session {
  /** Written by the mixer: the present frame, and the number of the last seek done. */
  report: Float64Array;
  paused: boolean;
  seek: { number: number; frame: number };
}

export type LtcState =
  { ok: true; currentFrame: number; paused: boolean } | { ok: false; error: string };

/**
 * Timecode as sound. A session plays beside the voices, and goes on when the stream is stopped or
 * closed, until it is stopped itself. Without a stream it plays on the default endpoint.
 */
export interface TimecodeSessions {
  startLtcOutput(request: Partial<LtcStart>): LtcState;
  pauseLtcOutput(sessionId: number): LtcState;
  resumeLtcOutput(sessionId: number): LtcState;
  seekLtcOutput(sessionId: number, frame: number): LtcState;
  stopLtcOutput(sessionId: number): LtcState;
  getLtcOutputState(sessionId: number): LtcState;
  stopAll(): void;
  /** The mixer's thread has died, and all sessions with it. */
  lost(error: string): void;
}

interface TimecodeNeeds {
  ask(question: StreamQuestion): Outcome;
  send(order: LtcOrder): void;
}

export function createTimecodeSessions({ ask, send }: TimecodeNeeds): TimecodeSessions {
  const sessions = new Map<number, Session>();
  let whyGone = 'This timecode output is not running.';

  function withSession(id: number, change?: (session: Session) => void): LtcState {
    const session = sessions.get(id);
    if (!session) return { ok: false, error: whyGone };
    change?.(session);
    const [frame = 0, seek = 0] = session.report;
    const { paused, seek: asked } = session;
    return { ok: true, currentFrame: seek === asked.number ? frame : asked.frame, paused };
  }

  function stop(id: number): void {
    if (sessions.delete(id)) send({ ltc: 'stop', session: id });
  }

  return {
    startLtcOutput(request) {
      const settings = readRequest(request);
      if (!settings)
        return { ok: false, error: 'This timecode has no valid frame rate or output.' };
      const session = settings.sessionId;
      const report = new Float64Array(new SharedArrayBuffer(16));
      const outcome = ask({
        stream: 'start-ltc',
        session,
        settings: {
          ...settings,
          output: settings.outputChannel,
          amplitude: 10 ** (settings.levelDb / 20),
          report,
        },
      });
      if (!outcome.ok) {
        // A mixer that hasn't answered in time may begin it yet.
        send({ ltc: 'stop', session });
        return { ok: false, error: outcome.error };
      }
      sessions.set(session, {
        report,
        paused: false,
        seek: { number: 0, frame: settings.startFrame },
      });
      return withSession(session);
    },
    pauseLtcOutput: (id) =>
      withSession(id, (session) => {
        session.paused = true;
        send({ ltc: 'pause', session: id });
      }),
    resumeLtcOutput: (id) =>
      withSession(id, (session) => {
        session.paused = false;
        send({ ltc: 'resume', session: id });
      }),
    seekLtcOutput: (id, to) =>
      withSession(id, (session) => {
        const frame = Math.max(0, Math.round(to) || 0);
        session.seek = { number: session.seek.number + 1, frame };
        send({ ltc: 'seek', session: id, ...session.seek });
      }),
    stopLtcOutput(id) {
      const last = withSession(id);
      stop(id);
      return last.ok ? last : { ok: true, currentFrame: 0, paused: false };
    },
    getLtcOutputState: (id) => withSession(id),

    stopAll() {
      for (const id of [...sessions.keys()]) stop(id);
    },
    lost(error) {
      if (sessions.size > 0) whyGone = error;
      sessions.clear();
    },
  };
}

function readRequest(request: Partial<LtcStart>): LtcStart | null {
  const { actualFps = 0, nominalFps = 0, outputChannel = 0, levelDb = -12 } = request;
  const fits =
    actualFps >= 20 &&
    actualFps <= 30 &&
    [24, 25, 30].includes(nominalFps) &&
    Number.isInteger(outputChannel) &&
    outputChannel >= 0 &&
    Number.isFinite(levelDb);
  if (!fits) return null;
  return {
    sessionId: Number(request.sessionId) || 0,
    engine: String(request.engine ?? ''),
    startFrame: Math.max(0, Math.round(Number(request.startFrame)) || 0),
    actualFps,
    nominalFps,
    dropFrame: request.dropFrame === true,
    outputChannel,
    levelDb: Math.min(0, levelDb),
  };
}
