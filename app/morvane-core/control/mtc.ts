/**
 * MIDI time code as it arrives: a time comes in eight quarter frames, each with a piece of it. A
 * source that runs backwards sends them the other way round.
 */
export interface MtcDecoder {
  /** The pieces that came in a row so far, in the order in which they came. */
  readonly pieces: readonly MtcPiece[];
  /** The last whole time, in seconds; null before the first. */
  readonly seconds: number | null;
}

interface MtcPiece {
  readonly place: number;
  readonly digit: number;
}

export const noMtcYet: MtcDecoder = { pieces: [], seconds: null };

const PIECES = 8;
/** By the rate code that the last piece carries. */
const FRAMES_PER_SECOND = [24, 25, 29.97, 30];

/**
 * Takes the data byte of one more quarter frame. Pieces of two times don't mix: around a full hour
 * that would be wrong by an hour.
 */
export function readQuarterFrame({ pieces, seconds }: MtcDecoder, data: number): MtcDecoder {
  const piece = { place: (data >> 4) & 7, digit: data & 15 };
  const [first, second = piece] = pieces;
  const last = pieces.at(-1);
  const direction = first && second.place > first.place ? 1 : -1;
  const goesOn = last !== undefined && piece.place - last.place === direction;
  const isFirst = piece.place === 0 || piece.place === PIECES - 1;
  const row = goesOn ? [...pieces, piece] : isFirst ? [piece] : [];
  if (row.length < PIECES) return { pieces: row, seconds };
  return { pieces: [], seconds: timeOf(row) };
}

function timeOf(row: readonly MtcPiece[]): number {
  const digits = row.toSorted((a, b) => a.place - b.place).map(({ digit }) => digit);
  const [f = 0, ff = 0, s = 0, ss = 0, m = 0, mm = 0, h = 0, last = 0] = digits;
  const hours = h + 16 * (last & 1);
  const frames = f + 16 * ff;
  const rate = FRAMES_PER_SECOND[(last >> 1) & 3] ?? 30;
  return hours * 3600 + (m + 16 * mm) * 60 + s + 16 * ss + frames / rate;
}
