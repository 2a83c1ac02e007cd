import { numbers } from '../arguments';
import { type Result, request, type Skipped } from '../request';

export interface MidiPort {
  id: string;
  name: string;
  manufacturer?: string;
  direction?: string;
  connected?: boolean;
  backend?: string;
}

export interface MidiMessage {
  deviceId: string;
  deviceName: string;
  /** Milliseconds since the epoch. */
  timestamp: number;
  /** Always three bytes; shorter messages end in zeros. */
  data: [number, number, number];
}

/** How a timecode output of a MIDI device starts. */
export interface MtcStart {
  /** Chosen by the caller, who names the session by it from then on. */
  sessionId: number;
  deviceId: string;
  startFrame: number;
  actualFps: number;
  nominalFps: number;
  mtcRateCode: number;
  dropFrame: boolean;
}

/** Where a running timecode output is. */
export type TimecodeState = Result<{ currentFrame?: number; paused?: boolean } & Skipped>;

export const done = request<Result<Skipped>>();
const ports = request<MidiPort[]>(() => []);
export const opened = request<Result<{ deviceId?: string; deviceName?: string }>>();
export const closed = request<Result<{ deviceId?: string } & Skipped>>();
const timecode = request<TimecodeState>();
export const device = (deviceId?: string): [string] => [deviceId ?? ''];
const session = (sessionId: number): [number] => [sessionId];

export const midiRequests = {
  midiListInputs: ports('midi:list-inputs', () => []),
  midiListOutputs: ports('midi:list-outputs', () => []),
  /** From then on the page hears the input's messages, until it has closed it as often as opened. */
  midiOpenInput: opened('midi:open-input', device),
  midiCloseInput: closed('midi:close-input', device),
  /**
   * The next note or controller of the input, which nobody else hears. Skipped when the page has ended
   * that, or learns another.
   */
  midiLearnControl: request<Result<{ message?: MidiMessage } & Skipped>>()(
    'midi:learn-control',
    device,
  ),
  midiEndLearning: done('midi:end-learning', () => []),
  midiSendMessage: done('midi:send-message', (deviceId?: string, data?: ArrayLike<number>) => [
    deviceId ?? '',
    numbers(data),
  ]),
};

export const mtcRequests = {
  midiStartMtcOutput: timecode('midi:start-mtc-output', (options?: Partial<MtcStart>) => [
    options ?? {},
  ]),
  midiPauseMtcOutput: timecode('midi:pause-mtc-output', session),
  midiResumeMtcOutput: timecode('midi:resume-mtc-output', session),
  midiSeekMtcOutput: timecode('midi:seek-mtc-output', (sessionId: number, frame: number) => [
    sessionId,
    frame,
  ]),
  midiStopMtcOutput: timecode('midi:stop-mtc-output', session),
  midiGetMtcOutputState: timecode('midi:get-mtc-output-state', session),
};
