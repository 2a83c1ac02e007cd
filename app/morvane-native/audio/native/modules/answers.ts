import type { NativeStreamStatus } from '../../../../bridge/requests/audio-devices';
import type { AudioEngine } from '../engine/audio-engine';
import type { EngineName } from '../engine/stream';
import type { Refusal } from '../engine/voices';
import { streamStatus } from './stream-status';

/** What an operation answers: the stream's state, and whether the operation itself was done. */
export type Answer = (refusal: Refusal, more?: Partial<NativeStreamStatus>) => NativeStreamStatus;

export function createAnswers(engine: AudioEngine, name: EngineName): Answer {
  return (refusal, more) => {
    // The stream's last error may come from an earlier operation.
    const { lastError: _, ...now } = streamStatus(engine, name);
    return refusal === null
      ? { ...now, status: 'ok', ok: true, ...more }
      : {
          ...now,
          ok: false,
          status: 'error',
          error: refusal,
          lastError: refusal,
          message: refusal,
        };
  };
}
