/**
 * Joins pieces of a file that two decoders made. One that begins in the middle may be some frames
 * off, so its first piece begins a little earlier than needed, and is cut where it repeats the end
 * of the piece before.
 */

/** A piece begins so much earlier than its place. */
export const MORVANE_CHUNK_SEAM_OVERLAP_SECONDS = 0.08;
/** How far behind its place the cut is looked for. */
export const MORVANE_CHUNK_SEAM_SEARCH_SECONDS = 0.025;
const MATCH_SECONDS = 0.012;

const LEAST_FRAMES = 64;
const MOST_FRAMES = 576;
/** Another cut must match so much better than the expected one. */
const CLEARLY_BETTER = 0.55;

/** Interleaved. */
export interface Samples {
  pcm: Float32Array;
  channels: number;
}

/** How many frames at the end of a piece the next one is compared with. */
export function seamTailFrames(sampleRate: number, frames: number): number {
  return Math.min(frames, Math.max(LEAST_FRAMES, Math.round(sampleRate * MATCH_SECONDS)));
}

/** How badly the frames before `cut` repeat the tail: 0 is the same, infinite can't be judged. */
function scoreChunkSeamCandidate(tail: Samples, incoming: Samples, cut: number): number {
  const { channels } = incoming;
  const tailFrames = Math.floor(tail.pcm.length / channels);
  const compared = Math.min(tailFrames, cut, MOST_FRAMES);
  if (compared < LEAST_FRAMES || cut * channels > incoming.pcm.length) {
    return Number.POSITIVE_INFINITY;
  }
  const stride = compared > 320 ? 2 : 1;
  let sum = 0;
  let count = 0;
  for (let frame = 0; frame < compared; frame += stride) {
    const before = (tailFrames - compared + frame) * channels;
    const now = (cut - compared + frame) * channels;
    for (let channel = 0; channel < channels; channel += 1) {
      const difference =
        (tail.pcm[before + channel] as number) - (incoming.pcm[now + channel] as number);
      sum += difference * difference;
      count += 1;
    }
  }
  return sum / count;
}

/** The first frame of `incoming` that isn't in the tail's piece. */
export function alignChunkSeamByOverlap(
  tail: Samples,
  incoming: Samples,
  expectedCut: number,
  searchFrames: number,
): number {
  const frames = incoming.pcm.length / incoming.channels;
  const last = Math.min(frames - 1, expectedCut + Math.max(8, searchFrames));
  const score = (cut: number) => scoreChunkSeamCandidate(tail, incoming, cut);
  const expected = score(expectedCut);
  let best = { cut: expectedCut, score: expected };

  for (let cut = expectedCut + 1; cut <= last; cut += 1) {
    const found = score(cut);
    if (found < best.score) best = { cut, score: found };
  }
  const isClearlyBetter =
    Number.isFinite(best.score) &&
    (expected === Number.POSITIVE_INFINITY || best.score <= CLEARLY_BETTER * expected);
  return isClearlyBetter ? best.cut : expectedCut;
}
