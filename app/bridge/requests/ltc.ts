import { request } from '../request';
import type { TimecodeState } from './midi';

/** How a timecode output of an audio engine starts. */
export interface LtcStart {
  /** Chosen by the caller, who names the session by it from then on. */
  sessionId: number;
  /** "asio" in any case; anything else is WASAPI. */
  engine: string;
  startFrame: number;
  actualFps: number;
  nominalFps: number;
  dropFrame: boolean;
  /** Counted from 0. */
  outputChannel: number;
  levelDb: number;
}

const timecode = request<TimecodeState>();
const session = (engine: string, sessionId: number): [string, number] => [engine, sessionId];

export const ltcRequests = {
  audioStartLtcOutput: timecode('audio:start-ltc-output', (options?: Partial<LtcStart>) => [
    options ?? {},
  ]),
  audioPauseLtcOutput: timecode('audio:pause-ltc-output', session),
  audioResumeLtcOutput: timecode('audio:resume-ltc-output', session),
  audioSeekLtcOutput: timecode(
    'audio:seek-ltc-output',
    (engine: string, sessionId: number, frame: number) => [engine, sessionId, frame],
  ),
  audioStopLtcOutput: timecode('audio:stop-ltc-output', session),
  audioGetLtcOutputState: timecode('audio:get-ltc-output-state', session),
};
