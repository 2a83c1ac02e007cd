import type { StreamStatus } from '../../../bridge/requests/sound-stream';

/** One native engine's way to the machine's outputs. */
export interface EngineOutputs {
  /** What a cue's audio output means now. Rejects with what is wrong when it isn't there. */
  find(output: string): Promise<FoundOutput>;
  /** The machine's devices are looked up again. */
  invalidate(): void;
}

export interface FoundOutput {
  /** What the operator calls the output. */
  name: string;
  /** Also that of a device that isn't there now; empty when the system chooses. */
  deviceId: string;
  /** How many channels it has. */
  outputs: number;
  isPlayedOnBy(stream: StreamStatus): boolean;
  /**
   * Brings the stream to this output, with the voices that it holds. Answers the stream's sample
   * rate.
   */
  open(): Promise<number>;
}
