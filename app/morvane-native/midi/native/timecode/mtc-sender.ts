import { fullFrameMessage, type MtcCount, quarterFrameMessage } from './mtc-messages';
import { frameAt, type Timeline, timeOfFrame } from './timeline';

/** What is later than this is left out, and receivers are told anew where the time code is. */
const LONGEST_DELAY_MS = 1000;

export interface MtcOrder {
  session: number;
  output: string;
  count: MtcCount;
  timeline: Timeline;
  /** The session begins or was moved, so receivers have to be told where it is. */
  jumps: boolean;
}

interface Session extends MtcOrder {
  nextQuarter: number;
}

/** Sends the time code of all sessions when it is due. */
export function createMtcSender(send: (output: string, message: number[]) => void) {
  const sessions = new Map<number, Session>();

  function jump(session: Session, frame: number): void {
    session.nextQuarter = Math.ceil(frame * 4);
    send(session.output, fullFrameMessage(frame, session.count));
  }

  return {
    follow(order: MtcOrder): void {
      const session = { ...order, nextQuarter: sessions.get(order.session)?.nextQuarter ?? 0 };
      sessions.set(order.session, session);
      if (order.jumps) jump(session, order.timeline.frame);
    },

    stop: (session: number) => void sessions.delete(session),

    /** Answers when the next message is due. */
    sendDue(now: number): number {
      let next = Number.POSITIVE_INFINITY;
      for (const session of sessions.values()) {
        const { output, count, timeline } = session;
        const due = () => timeOfFrame(timeline, session.nextQuarter / 4);
        if (now - due() > LONGEST_DELAY_MS) jump(session, frameAt(timeline, now));
        while (due() <= now) {
          send(output, quarterFrameMessage(session.nextQuarter, count));
          session.nextQuarter += 1;
        }
        next = Math.min(next, due());
      }
      return next;
    },
  };
}
