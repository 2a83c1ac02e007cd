/*
 * Checks the cut between two pieces against made-up noise in which the right frame is known
 * beforehand.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { alignChunkSeamByOverlap, type Samples } from './seam';

/**
 * 0.08 s and 0.025 s at 48 kHz.
 */
const OVERLAP = 3840;
const SEARCH = 1200;

/** Noise that depends on the frame alone, interleaved. */
function piece(from: number, frames: number, level = 1): Samples {
  const pcm = Float32Array.from({ length: 2 * frames }, (_, i) => {
    // Seeded by the position in the whole stream, so pieces that overlap hold equal samples there.
    const mixed = Math.imul(2 * from + i + 1, 0x9e3779b1);
    return (level * Math.imul(mixed ^ (mixed >>> 15), 0x85ebca6b)) / 2 ** 32;
  });
  return { pcm, channels: 2 };
}

test('a piece is cut where it repeats the end of the one before', () => {
  const end = 100_000;
  const tail = piece(end - 576, 576);
  // Begins `late` frames too early, which puts the tail's end at frame OVERLAP + late.
  const incoming = (late: number, level?: number) =>
    piece(end - OVERLAP - late, OVERLAP + SEARCH + 1000, level);
  // Silence differs from the tail equally at each cut, so none is clearly better and the expected
  // one stays.
  const cases: [what: string, incoming: Samples, cut: number][] = [
    ['in its place', incoming(0), OVERLAP],
    ['301 frames late', incoming(301), OVERLAP + 301],
    ['nothing matches', piece(5, OVERLAP + SEARCH), OVERLAP],
    ['silence', incoming(0, 0), OVERLAP],
    ['too short to be judged', piece(end - OVERLAP, OVERLAP + 20), OVERLAP],
  ];
  for (const [what, sound, cut] of cases) {
    assert.equal(alignChunkSeamByOverlap(tail, sound, OVERLAP, SEARCH), cut, what);
  }
});
