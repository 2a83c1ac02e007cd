import { BLOCK } from '../mix-ahead';
import type { Pointer } from './library';
import { askForTiming, getTiming, type TimingQuestion } from './timing';

/**
 * Learns how long frames take to the server that take the place of others. One that comes too late is
 * lost, and a cue would begin without its first frames.
 */
export interface Arrivals {
  /** So many frames the server may play meanwhile. */
  readonly slack: number;
  /** So many bytes were written, in the place of others or behind them. */
  wrote(bytes: number, inPlaceOfOthers: boolean): void;
}

const LEAST_SLACK = BLOCK / 2;
const MOST_SLACK = 8 * BLOCK;
/** So much time is to be left when they arrive. */
const LEAST_LEFT = BLOCK / 4;
/** After each arrival in time the slack shrinks to this share. */
const CALMS_TO = 0.9;

export function createArrivals(stream: Pointer, bytesAFrame: number): Arrivals {
  let slack = LEAST_SLACK;
  /** The server is asked how far it has played, right behind frames that begin at `from`. */
  let question: { timing: TimingQuestion; from: number } | null = null;

  function takeAnswer(): void {
    if (!question?.timing.isAnswered) return;
    const { timing, from } = question;
    question = null;
    const played = timing.end()?.read_index ?? Number.NaN;
    const left = (from - played) / bytesAFrame;
    // Where a place isn't known, neither is true, and the slack stays.
    if (left < LEAST_LEFT) slack = Math.min(MOST_SLACK, slack + LEAST_LEFT - left);
    else if (left >= LEAST_LEFT) slack = Math.max(LEAST_SLACK, slack * CALMS_TO);
  }

  return {
    get slack() {
      return Math.round(slack);
    },
    wrote(bytes, inPlaceOfOthers) {
      takeAnswer();
      if (!inPlaceOfOthers || question) return;
      // Nobody knows it before the first answer, and after frames that were placed by what is played.
      const now = getTiming(stream);
      const end = now && !now.write_index_corrupt ? now.write_index : Number.NaN;
      const timing = askForTiming(stream);
      if (timing) question = { timing, from: end - bytes };
    },
  };
}
