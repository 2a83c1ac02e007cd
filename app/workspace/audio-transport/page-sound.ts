import { createQueue } from '../../morvane-core/queue';
import { PASS_RATE } from '../../morvane-core/sound/passes';
import type { Needs } from '../services';
import { type Cue, getCueFilePath } from '../show-model';
import type { PageSound } from '.';
import { Holdings } from './holdings';
import type { DecodeCache } from './preparation/decode-cache';
import type { MainDecoder, PreparedSound } from './preparation/main-decoder';

const PIECE_SECONDS = 10;
/** The first piece at a new place is short, since somebody waits to hear it. */
const FIRST_SECONDS = 1;
let opened = 0;

export function openPageSound(
  { bridge }: Needs<'bridge'>,
  cue: Cue,
  decoder: MainDecoder,
  decodeCache: DecodeCache,
): PageSound {
  const holdings = new Holdings();
  const path = getCueFilePath(cue);
  opened += 1;
  const stream = `preview-${opened}`;
  if (path) holdings.own(() => void bridge.resetNativeAudioSequentialStream(stream));
  /**
   * Reads go one after the other: a new place lets go of the piece that the last read still needs.
   */
  const queue = createQueue();
  let piece: { from: number; sound: PreparedSound } | null = null;

  /** The piece that holds this frame: the last one, or a new one from this frame on. */
  async function pieceAt(frame: number) {
    const end = piece ? piece.from + piece.sound.frameCount : 0;
    if (piece && frame >= piece.from && frame < end) return piece;
    piece?.sound.letGo();
    piece = null;
    const seconds = frame === end && end > 0 ? PIECE_SECONDS : FIRST_SECONDS;
    const range = { startSeconds: frame / PASS_RATE, seconds };
    const wanted = { path, sampleRate: PASS_RATE, range, stream };
    piece = { from: frame, sound: await decoder.take(wanted, holdings) };
    return piece;
  }

  async function read(from: number, frames: number): Promise<Float32Array> {
    if (!path) {
      // Only the page can read an address.
      const { buffer } = await decodeCache.get(cue, PASS_RATE);
      return buffer.subarray(2 * from, 2 * (from + frames));
    }
    const { from: first, sound } = await pieceAt(from);
    return sound.read(from - first, Math.min(frames, first + sound.frameCount - from));
  }

  return {
    read: (from, frames) => queue(() => read(from, frames)),
    letGo: () => holdings.end(),
  };
}
