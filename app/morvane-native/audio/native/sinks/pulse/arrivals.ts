import { BLOCK } from '../mix-ahead';
import { operationState, type Pointer, pulse, readTimingInfo, type TimingInfo } from './library';

/**
 * Learns how long frames take to the server that take the place of others. One that comes too late is
 * lost, and a cue would begin without its first frames.
 */
export interface Arrivals {
  /** So many frames the server may play meanwhile. */
  readonly slack: number;
  /** A block was written, in the place of others or behind them. */
  wroteBlock(inPlaceOfOthers: boolean): void;
}

const LEAST_SLACK = BLOCK;
const MOST_SLACK = 8 * BLOCK;
/** So much time is to be left when they arrive. */
const LEAST_LEFT = BLOCK / 2;
/** After each arrival in time the slack shrinks to this share. */
const CALMS_TO = 0.9;

export function createArrivals(stream: Pointer, bytesAFrame: number): Arrivals {
  let slack = LEAST_SLACK;
  /** The server is asked how far it has played, right behind a block that begins at `from`. */
  let question: { operation: Pointer; from: number } | null = null;

  function timing(): TimingInfo | null {
    const known = pulse.pa_stream_get_timing_info(stream);
    return known ? readTimingInfo(known) : null;
  }

  function takeAnswer(): void {
    if (!question) return;
    const { operation, from } = question;
    if (pulse.pa_operation_get_state(operation) === operationState.running) return;
    pulse.pa_operation_unref(operation);
    question = null;
    const played = timing()?.read_index ?? Number.NaN;
    const left = (from - played) / bytesAFrame;
    // Where a place isn't known, neither is true, and the slack stays.
    if (left < LEAST_LEFT) slack = Math.min(MOST_SLACK, slack + LEAST_LEFT - left);
    else if (left >= LEAST_LEFT) slack = Math.max(LEAST_SLACK, slack * CALMS_TO);
  }

  return {
    get slack() {
      return Math.round(slack);
    },
    wroteBlock(inPlaceOfOthers) {
      takeAnswer();
      if (!inPlaceOfOthers || question) return;
      // Nobody knows it before the first answer, and after a block that was placed by what is played.
      const now = timing();
      const end = now && !now.write_index_corrupt ? now.write_index : Number.NaN;
      const operation = pulse.pa_stream_update_timing_info(stream, null, null);
      if (operation) question = { operation, from: end - BLOCK * bytesAFrame };
    },
  };
}
