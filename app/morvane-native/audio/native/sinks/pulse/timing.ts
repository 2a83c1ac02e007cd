import { operationState, type Pointer, pulse, readTimingInfo, type TimingInfo } from './library';

/** A question to the server. It answers as of the moment when it has taken all that was written before. */
export interface TimingQuestion {
  readonly isAnswered: boolean;
  /** What is known last. To be called once. */
  end(): TimingInfo | null;
}

/** Asks where the server plays a stream. Null when it can't be asked. */
export function askForTiming(stream: Pointer): TimingQuestion | null {
  const operation = pulse.pa_stream_update_timing_info(stream, null, null);
  if (!operation) return null;
  return {
    get isAnswered() {
      return pulse.pa_operation_get_state(operation) !== operationState.running;
    },
    end() {
      pulse.pa_operation_unref(operation);
      return getTiming(stream);
    },
  };
}

/** What the server told last, and where the stream was written since. */
export function getTiming(stream: Pointer): TimingInfo | null {
  const known = pulse.pa_stream_get_timing_info(stream);
  return known ? readTimingInfo(known) : null;
}
