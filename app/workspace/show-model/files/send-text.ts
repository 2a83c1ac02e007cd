import type { Result, Skipped } from '../../../bridge/request';
import type { TextPiece } from '../../../bridge/requests/shows';
import type { Clock } from '../../../morvane-core/clock';

/** What a page can do at one go without keeping GO waiting. */
const LONGEST_STEP_MS = 4;
const PIECE_LENGTH = 128 * 1024;

/** Does this work with pauses, in which the page does what the operator asks for. */
export async function inSteps(clock: Clock, work: Iterable<unknown>): Promise<void> {
  let begin = clock.now();
  for (const _ of work) {
    if (clock.now() - begin < LONGEST_STEP_MS) continue;
    await new Promise<void>((goOn) => clock.after(0, goOn));
    begin = clock.now();
  }
}

/**
 * Sends the text of these parts, which may have many megabytes, piece by piece. Stops when the main
 * process doesn't want it, or `isLetGo` says that nobody does any more. Returns the latest answer.
 */
export async function sendInPieces<Answer>(
  parts: readonly string[],
  send: (piece: TextPiece) => Promise<Result<Answer & Skipped>>,
  isLetGo: () => boolean = () => false,
): Promise<Answer | null> {
  const length = lengthOf(parts);
  let answer: Answer | null = null;
  let at = 0;
  for (const data of inPieces(parts)) {
    const reply = await send({ data, at, length });
    if (!reply.ok) throw new Error(reply.error);
    answer = reply;
    if (reply.skipped || isLetGo()) break;
    at += data.length;
  }
  return answer;
}

export function lengthOf(parts: readonly string[]): number {
  return parts.reduce((sum, part) => sum + part.length, 0);
}

/** The whole text of these parts, in pieces that are sent and read in a moment. */
function* inPieces(parts: readonly string[]): Generator<string> {
  let piece = '';
  for (const part of parts) {
    piece += part;
    while (piece.length >= PIECE_LENGTH) {
      yield piece.slice(0, PIECE_LENGTH);
      piece = piece.slice(PIECE_LENGTH);
    }
  }
  if (piece) yield piece;
}
