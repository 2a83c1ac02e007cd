import type { Result } from '../../bridge/request';
import type { MidiPort, MtcStart, TimecodeState } from '../../bridge/requests/midi';

export type OpenedPort = Result<{ deviceId: string; deviceName: string }>;

/** A message as it came in, of any length. */
export interface NativeMessage {
  deviceId: string;
  deviceName: string;
  /** Milliseconds since the epoch. */
  timestamp: number;
  data: ArrayLike<number>;
}

/** What the MIDI module offers. Only opening a port waits for its outcome. */
export interface MidiModule {
  listInputs(): MidiPort[];
  listOutputs(): MidiPort[];
  /** Opening an open port succeeds. A device that is plugged in again goes on by itself. */
  openInput(id: string): OpenedPort;
  openOutput(id: string): OpenedPort;
  closeInput(id: string): Result;
  closeOutput(id: string): Result;
  closeAllInputs(): Result;
  closeAllOutputs(): Result;
  /** Sends one complete message through an open output. */
  sendMessage(id: string, bytes: readonly number[]): Result;
  setMessageCallback(callback: (message: NativeMessage) => void): void;

  /** Sends MIDI Time Code through an open output, whatever the calling thread does. */
  startMtcOutput(options: MtcStart): TimecodeState;
  pauseMtcOutput(session: number): TimecodeState;
  resumeMtcOutput(session: number): TimecodeState;
  seekMtcOutput(session: number, frame: number): TimecodeState;
  stopMtcOutput(session: number): TimecodeState;
  getMtcOutputState(session: number): TimecodeState;
}
