import { BLOCK } from '../mix-ahead';
import { operationState, type Pointer, pulse, readTimingInfo } from './library';

/**
 * Learns how long frames take to the server that take the place of others. One that comes too late is
 * lost, and a cue would begin without its first frames.
 */
export interface Arrivals {
  /** So many frames the server may play meanwhile. */
  readonly slack: number;
  /** These frames were written, in the place of others or behind them. */
  wrote(frames: number, inPlaceOfOthers: boolean): void;
}

const LEAST_SLACK = BLOCK;
const MOST_SLACK = 8 * BLOCK;
/** So much time is to be left when they arrive. */
const LEAST_LEFT = BLOCK / 2;
/** After each arrival in time the slack shrinks to this share. */
const CALMS_TO = 0.9;

export function createArrivals(stream: Pointer, bytesAFrame: number): Arrivals {
  let slack = LEAST_SLACK;
  let question: Pointer | null = null;
  /** Frames written since the place about which the server was asked, with the first one there. */
  let since = 0;

  function takeAnswer(): void {
    if (!question || pulse.pa_operation_get_state(question) === operationState.running) return;
    pulse.pa_operation_unref(question);
    question = null;
    const timing = pulse.pa_stream_get_timing_info(stream);
    if (!timing) return;
    const { write_index: written, read_index: taken } = readTimingInfo(timing);
    const left = (written - taken) / bytesAFrame - since;
    slack =
      left < LEAST_LEFT
        ? Math.min(MOST_SLACK, slack + LEAST_LEFT - left)
        : Math.max(LEAST_SLACK, slack * CALMS_TO);
  }

  return {
    get slack() {
      return Math.round(slack);
    },
    wrote(frames, inPlaceOfOthers) {
      since += frames;
      takeAnswer();
      if (!inPlaceOfOthers || question) return;
      since = frames;
      question = pulse.pa_stream_update_timing_info(stream, null, null);
    },
  };
}
