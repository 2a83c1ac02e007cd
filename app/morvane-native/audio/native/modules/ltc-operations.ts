import type { LtcStart } from '../../../../bridge/requests/ltc';

export type LtcState =
  { ok: true; currentFrame: number; paused: boolean } | { ok: false; error: string };

/**
 * Timecode as sound. A session plays beside the voices, and goes on when the stream is stopped or
 * closed, until it is stopped itself or the project's resources are released. Without a stream it
 * plays on the default endpoint.
 */
export interface LtcOperations {
  startLtcOutput(request: Partial<LtcStart>): LtcState;
  pauseLtcOutput(sessionId: number): LtcState;
  resumeLtcOutput(sessionId: number): LtcState;
  seekLtcOutput(sessionId: number, frame: number): LtcState;
  stopLtcOutput(sessionId: number): LtcState;
  getLtcOutputState(sessionId: number): LtcState;
}
