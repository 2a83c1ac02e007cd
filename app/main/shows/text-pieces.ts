import { setTimeout as wait } from 'node:timers/promises';
import type { PageLoad } from '../../bridge/operations';
import type { TextPiece } from '../../bridge/requests/shows';

/** A page that has sent nothing for so long is gone, or has given its text up. */
const LONGEST_PAUSE_MS = 5000;

/** Puts together the texts that the workspace sends in pieces. */
export interface TextCollector {
  /** Answers all pieces of a text with its last one, until then null. */
  add(from: PageLoad, piece: TextPiece): readonly string[] | null;
  /** Waits for the last piece of the text that is on its way. */
  settled(): Promise<void>;
}

export function createTextCollector(): TextCollector {
  let coming: { from: PageLoad; pieces: string[]; latest: number } | null = null;

  return {
    add(from, { data, at, length }) {
      const pieces = at > 0 && coming?.from.id === from.id ? coming.pieces : [];
      if (pieces.reduce((sum, piece) => sum + piece.length, 0) !== at) {
        throw new Error('A piece of the text is missing.');
      }
      pieces.push(data);
      const isWhole = at + data.length >= length;
      coming = isWhole ? null : { from, pieces, latest: performance.now() };
      return isWhole ? pieces : null;
    },

    async settled() {
      while (coming && performance.now() - coming.latest < LONGEST_PAUSE_MS) await wait(20);
    },
  };
}
